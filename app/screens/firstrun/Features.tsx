import { StyleSheet, View } from 'react-native';
import { Text } from '../../../design/Text.tsx';
import { edge, onPicture, space } from '../../../design/theme.ts';
import { ListRow } from '../../components/layout/ListRow.tsx';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { CircularDownloadProgress } from '../../components/pictures/CircularDownloadProgress.tsx';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import { t, tA } from '../../i18n/translation.ts';
import type { MiniAppDefinition } from '../../models/apps/MiniAppDefinition.ts';
import type { DownloadProgress } from '../../services/downloads/DownloadProgress.ts';
import { type FirstRunState, getTotalDownloadSize, nextStep } from '../../services/firstrun/FirstRunState.ts';
import type { UseCase } from '../../services/firstrun/USE_CASES.ts';
import { formatBytes } from '../../services/utils/numbers.ts';

const ICON = 42;

/** What a use case brings: its model, then its mini-apps. */
export function Features({ useCase, state }: { useCase: UseCase; state: FirstRunState }) {
  const { model, enabledFeatures } = useCase;
  const isOffered = nextStep(state, useCase) !== 'none: no cloud';
  const isMissing = ({ screen }: MiniAppDefinition) => state.unavailable.includes(screen);
  const missing = enabledFeatures.filter(isMissing);
  return (
    <View style={styles.features}>
      <Part title="Enabled Features" aside={sizeOf(getTotalDownloadSize(useCase))}>
        <ListRow
          picture={<AppIcon source={model.image ?? 'models/default.webp'} size={ICON} />}
          title={`${t(model.modelName)} (LLM)`}
          aside={sizeOf(model.modelDownloadSize)}
          text={model.modelAuthor && `${t('By')} ${model.modelAuthor}`}
        >
          {isOffered ? <Progress status={state.models[model.modelDownloadLink]} /> : null}
        </ListRow>
        {enabledFeatures
          .filter((app) => !isMissing(app))
          .map((app) => (
            <Feature key={app.screen} app={app}>
              {isOffered ? <Progress status={state.apps[app.screen]} /> : null}
            </Feature>
          ))}
      </Part>
      {missing.length ? (
        <Part title="Not available yet">
          {missing.map((app) => (
            <Feature key={app.screen} app={app} />
          ))}
        </Part>
      ) : null}
    </View>
  );
}

/** Undefined when there is nothing to download. */
const sizeOf = (bytes?: number) => (bytes ? formatBytes(bytes) : undefined);

const Part = ({ title, aside, children }: { title: string; aside?: string; children: React.ReactNode }) => (
  <View style={styles.part}>
    <View style={styles.head}>
      <LocalisedText as="heading" role="heading" aria-level={2} style={onPicture}>
        {title}
      </LocalisedText>
      {aside ? <Text as="small">{aside}</Text> : null}
    </View>
    {children}
  </View>
);

function Feature({ app, children }: { app: MiniAppDefinition; children?: React.ReactNode }) {
  return (
    <ListRow
      picture={<AppIcon source={app.icon} size={ICON} />}
      title={t(app.name)}
      lines={2}
      aside={sizeOf(app.additional_download_bytes)}
      text={t(tA(app.screen, 'tagline'))}
    >
      {children}
    </ListRow>
  );
}

const Progress = ({ status }: { status?: DownloadProgress }) => (
  <CircularDownloadProgress status={status?.failed ? null : status} />
);

const styles = StyleSheet.create({
  features: { gap: 28, marginTop: space.xl, paddingHorizontal: edge.screen, paddingBottom: 30 },
  part: { gap: 14 },
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', columnGap: space.s },
});
