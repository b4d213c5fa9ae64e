import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useLayoutEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import { useStore } from 'zustand';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { Spinner } from '../../components/pictures/Spinner.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { space } from '../../components/theme/theme.ts';
import { VEYRA } from '../../models/characters/CHARACTERS.ts';
import { EngineSettings } from '../../services/engines/EngineSettings.ts';
import { CopyOverlay } from './CopyOverlay.tsx';
import { HowItWorks } from './HowItWorks.tsx';
import { ModelsSection } from './ModelsSection.tsx';
import { PersonasSection } from './PersonasSection.tsx';
import { PromptsSection } from './PromptsSection.tsx';
import { SavedEnginesSection } from './SavedEnginesSection.tsx';
import { VisionSection } from './VisionSection.tsx';

/** The engine that chats run on: its model, prompt format, vision and persona. */
export default function InferenceSettingsScreen({ navigation }: ScreenProps<'InferenceSettingsScreen'>) {
  const { t } = useTranslation();
  const translate = useRef(t);
  useLayoutEffect(() => {
    translate.current = t;
  });
  const [settings] = useState(() => new EngineSettings((text) => translate.current(text)));
  const isLoaded = useStore(settings.state, (state) => state.isLoaded);
  useFocusEffect(
    useCallback(() => {
      settings.loadMyModels();
    }, [settings]),
  );
  const goBack = () => (navigation.canGoBack() ? navigation.goBack() : navigation.replace('WelcomeScreen', {}));

  return (
    <Screen picture={VEYRA.backgroundImageName}>
      <Header
        title={t('Inference Settings')}
        text={t('Configure advanced inference settings for Veyra')}
        onBack={goBack}
      />
      {isLoaded ? (
        <ScrollView contentContainerStyle={styles.content}>
          <ModelsSection settings={settings} />
          <PromptsSection settings={settings} />
          <VisionSection settings={settings} />
          <PersonasSection settings={settings} />
          <SavedEnginesSection settings={settings} />
          <HowItWorks />
        </ScrollView>
      ) : (
        <Spinner />
      )}
      <CopyOverlay settings={settings} />
    </Screen>
  );
}

const styles = StyleSheet.create({ content: { gap: 28, padding: space.xl } });
