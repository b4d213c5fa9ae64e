/*
 * Builds the settings screen for engines around one `EngineSettings` instance, which the sections
 * share through props. The settings load each time the screen gains focus, and a spinner stands in
 * for the sections until `isLoaded` is true. `ImagesSection` gets no settings, because it keeps a
 * store of its own. When there is no screen to go back to, a start button appears below the
 * sections and leads into the app.
 */
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { fadeEdges, space } from '../../../design/theme.ts';
import { Body } from '../../components/layout/Body.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { Spinner } from '../../components/pictures/Spinner.tsx';
import { t } from '../../i18n/translation.ts';
import { VEYRA } from '../../models/characters/CHARACTERS.ts';
import { EngineSettings } from '../../services/engines/EngineSettings.ts';
import { CopyOverlay } from './CopyOverlay.tsx';
import { HowItWorks } from './HowItWorks.tsx';
import { ImagesSection } from './ImagesSection.tsx';
import { ModelsSection } from './ModelsSection.tsx';
import { PersonasSection } from './PersonasSection.tsx';
import { PromptsSection } from './PromptsSection.tsx';
import { SavedEnginesSection } from './SavedEnginesSection.tsx';
import { useWayBack } from './useWayBack.ts';
import { VisionSection } from './VisionSection.tsx';

/** The engine that chats run on: its model, prompt format, vision and persona. */
export default function InferenceSettingsScreen({ navigation }: ScreenProps<'InferenceSettingsScreen'>) {
  // Created once per mount. The sections, the copy overlay and the way back must all get this same
  // instance, or they would watch different stores.
  const [settings] = useState(() => new EngineSettings());
  // Selects a single flag, so progress in `copying` doesn't render the whole screen again;
  // `CopyOverlay` follows that field itself.
  const isLoaded = useStore(settings.state, (state) => state.isLoaded);
  useFocusEffect(
    useCallback(() => {
      // The braces and `void` keep the promise from being returned, since the focus effect would
      // take a returned value for its cleanup.
      void settings.loadMyModels();
    }, [settings]),
  );
  const goBack = useWayBack(navigation, settings);
  // For experts this is the first screen of the app. They may start without a model, for example to restore a backup.
  const isStart = isLoaded && !navigation.canGoBack();

  // The header stays outside the loading check, so the user can leave while the spinner shows. The
  // start button uses `replace`, which takes this screen off the stack instead of leaving it
  // behind the welcome screen. The overlay comes last and hides itself when nothing is being
  // copied.
  return (
    <Screen picture={VEYRA.backgroundImageName}>
      <Header
        title={t('Inference Settings')}
        text={t('Configure advanced inference settings for Veyra')}
        onBack={goBack}
      />
      {isLoaded ? (
        <View style={[styles.body, isStart && fadeEdges(0, 20)]}>
          <Body>
            <ModelsSection settings={settings} />
            <PromptsSection settings={settings} />
            <VisionSection
              settings={settings}
              onMissingApp={(showApp) => navigation.navigate('BrowseAppsScreen', { showApp })}
            />
            <ImagesSection />
            <PersonasSection settings={settings} />
            <SavedEnginesSection settings={settings} />
            <HowItWorks />
          </Body>
        </View>
      ) : (
        <Spinner />
      )}
      {isStart ? (
        <View style={styles.start}>
          <Button onPress={() => navigation.replace('WelcomeScreen', {})}>{t('Start')}</Button>
        </View>
      ) : null}
      <CopyOverlay settings={settings} />
    </Screen>
  );
}

const styles = StyleSheet.create({
  body: { flex: 1 },
  start: { paddingHorizontal: space.xl, paddingTop: space.s, paddingBottom: space.xl },
});
