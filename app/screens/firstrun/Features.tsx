import { StyleSheet, View } from 'react-native';
import { phone } from '../../../phone/ports/phone.ts';
import { ListRow } from '../../components/layout/ListRow.tsx';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { CircularDownloadProgress } from '../../components/pictures/CircularDownloadProgress.tsx';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import { Text } from '../../components/text/Text.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { onPicture, space } from '../../components/theme/theme.ts';
import type { DownloadProgress } from '../../services/downloads/DownloadProgress.ts';
import { licenceOf } from '../../services/downloads/downloadSources.ts';
import { type FirstRunState, getTotalDownloadSize, isUnavailable } from '../../services/firstrun/FirstRun.ts';
import type { UseCase } from '../../services/firstrun/USE_CASES.ts';
import { formatBytes } from '../../services/utils/numbers.ts';

const ICON = 42;

/** What a use case brings: its model, then its mini-apps. */
export function Features({ useCase, state }: { useCase: UseCase; state: FirstRunState }) {
  const { t, tA } = useTranslation();
  const { model, enabledFeatures } = useCase;
  const licence = licenceOf(model.modelDownloadLink);
  return (
    <>
      <View style={styles.head}>
        <LocalisedText as="heading" role="heading" aria-level={2} style={onPicture}>
          Enabled Features
        </LocalisedText>
        <Text as="small">{formatBytes(getTotalDownloadSize(useCase))}</Text>
      </View>
      <View style={styles.parts}>
        <ListRow
          picture={<AppIcon source={model.image ?? 'models/default.webp'} size={ICON} />}
          title={`${model.modelName} (LLM)`}
          aside={formatBytes(model.modelDownloadSize)}
          text={`${t('By')} ${model.modelAuthor}`}
        >
          <Progress status={state.models[model.modelDownloadLink]} />
        </ListRow>
        {enabledFeatures.map((app) => (
          <ListRow
            key={app.screen}
            picture={<AppIcon source={app.icon} size={ICON} />}
            title={t(app.name)}
            aside={app.additional_download_bytes ? formatBytes(app.additional_download_bytes) : undefined}
            text={isUnavailable(app) ? t("Its data isn't available yet.") : t(tA(app.screen, 'tagline'))}
          >
            <Progress status={state.apps[app.screen]} />
          </ListRow>
        ))}
        {licence ? (
          <Text as="small" role="link" onPress={() => void phone.links.open(licence.url)} style={styles.licence}>
            {`${model.modelName}: ${licence.name}`}
          </Text>
        ) : null}
      </View>
    </>
  );
}

const Progress = ({ status }: { status?: DownloadProgress }) => (
  <CircularDownloadProgress status={status?.failed ? null : status} />
);

const styles = StyleSheet.create({
  head: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'baseline',
    columnGap: space.s,
    marginTop: space.xl,
    marginBottom: space.m,
    marginHorizontal: space.xl,
  },
  parts: { gap: 14, paddingHorizontal: space.xl, paddingBottom: 30 },
  licence: { textDecorationLine: 'underline', paddingVertical: space.s },
});
