import { useEffect, useState } from 'react';
import { AccessibilityInfo, ScrollView, StyleSheet } from 'react-native';
import { useStore } from 'zustand';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onPicture, space } from '../../../design/theme.ts';
import { Screen } from '../../components/layout/Screen.tsx';
import { disableDrawerOnEntry } from '../../components/navigation/drawer.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import { t } from '../../i18n/translation.ts';
import { FirstRun } from '../../services/firstrun/FirstRun.ts';
import { downloadedShare, nextStep } from '../../services/firstrun/FirstRunState.ts';
import { type UseCase, UseCaseId } from '../../services/firstrun/USE_CASES.ts';
import { tellError } from '../../services/utils/alerts.ts';
import { formatDecimals } from '../../services/utils/numbers.ts';
import { Features } from './Features.tsx';
import { UseCaseCarousel } from './UseCaseCarousel.tsx';

/** The background is a blurred copy of the card's picture. */
const coloursOf = (picture: string) => picture.replace(/(?=\.\w+$)/, '_soft');

/** So often a screen reader tells how far the download is. */
const TOLD_STEPS = 10;

const TOO_LITTLE =
  'This computer has {{memory}} GB of memory, and the models offered here need {{needed}} GB. A smaller model file or a server does, too: choose "{{expert}}".';

/** A new user's first screen: what to use the app for, and what that needs. */
export default function SplashScreen({ navigation }: ScreenProps<'SplashScreen'>) {
  const [firstRun] = useState(() => new FirstRun());
  const state = useStore(firstRun.state);
  const { lastInstalled } = state;
  const selected = state.useCases.find(({ id }) => id === state.selected);

  useEffect(() => disableDrawerOnEntry(navigation), [navigation]);
  useEffect(() => {
    firstRun.prepare().catch(tellError);
  }, [firstRun]);
  useEffect(() => {
    if (lastInstalled) AccessibilityInfo.announceForAccessibility(`${t('Installed')}: ${t(lastInstalled)}`);
  }, [lastInstalled]);
  const isDownloading = selected && nextStep(state, selected) === 'wait';
  const percent = isDownloading ? Math.floor(downloadedShare(state, selected) * TOLD_STEPS) * (100 / TOLD_STEPS) : 0;
  useEffect(() => {
    if (percent) AccessibilityInfo.announceForAccessibility(`${t('Downloading...')} ${percent}%`);
  }, [percent]);

  const start = (useCase: UseCase) => {
    firstRun.start(useCase).then((next) => {
      // Each pair of them is a route with its parameters.
      navigation.replace(next.screen as 'WelcomeScreen', next.params as { qaContext?: string });
    }, tellError);
  };

  const needed = Math.min(...state.useCases.flatMap(({ minRamRequired }) => minRamRequired || []));
  if (!selected) return <Screen>{null}</Screen>;
  return (
    <Screen picture={coloursOf(selected.image)} cover={0.75}>
      <ScrollView>
        <LocalisedText as="display" role="heading" style={styles.heading}>
          How would you like to use Veyra?
        </LocalisedText>
        <Press role="link" onPress={() => firstRun.select(UseCaseId.EXPERT)} style={styles.link}>
          <LocalisedText as="note" style={styles.linkText}>
            I know what I'm doing
          </LocalisedText>
        </Press>
        {state.memory < needed ? (
          <Text as="note" style={styles.advice}>
            {t(TOO_LITTLE, { memory: formatDecimals(state.memory, 1), needed, expert: t('Expert') })}
          </Text>
        ) : null}
        <UseCaseCarousel firstRun={firstRun} state={state} onStart={start} onError={tellError} />
        <Features useCase={selected} state={state} />
      </ScrollView>
    </Screen>
  );
}

const styles = StyleSheet.create({
  heading: { ...onPicture, textAlign: 'center', marginTop: 36, marginHorizontal: 40 },
  link: { alignSelf: 'center', justifyContent: 'center', minHeight: 44, paddingHorizontal: space.m },
  advice: {
    ...onPicture,
    textAlign: 'center',
    maxWidth: 360,
    alignSelf: 'center',
    margin: space.m,
    color: colour.text,
  },
  linkText: { ...onPicture, color: colour.text, textDecorationLine: 'underline' },
});
