/*
 * Puts the picture generator on one screen: the model, its settings, the result and the button
 * that starts a run. The shared studio holds the models, the form and the picture, and several
 * components here subscribe to it directly instead of getting the values passed down. Mounting
 * opens the studio and the prompt writer, and unmounting closes the studio. Local state covers the
 * open sheet, the scroll position and the writer.
 */
import { useEffect, useRef, useState } from 'react';
import { Animated, type ScrollView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onPicture, space } from '../../../design/theme.ts';
import { modelPicture } from '../../components/images/modelPicture.ts';
import { SDModelSelectionBottomSheet } from '../../components/images/SDModelSelectionBottomSheet.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { goBackOrHome } from '../../components/navigation/goBackOrHome.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { BusyPopup } from '../../components/overlays/BusyPopup.tsx';
import { t } from '../../i18n/translation.ts';
import { STABLEDIFFUSION_APP } from '../../models/apps/VEYRA_APPS.ts';
import { PromptWriter } from '../../services/imagegen/prompts/PromptWriter.ts';
import { selectedOf, studio } from '../../services/imagegen/studio/PictureStudio.ts';
import { tellError } from '../../services/utils/alerts.ts';
import { ModelBackdrop } from './ModelBackdrop.tsx';
import { ModelFacts } from './ModelFacts.tsx';
import { PictureFields } from './PictureFields.tsx';
import { PromptSheet } from './PromptSheet.tsx';
import { Result } from './Result.tsx';

type Sheet = 'models' | 'prompt';

/** Generates pictures from prompts. */
export default function StableDiffusionAppScreen({ navigation }: ScreenProps<'StableDiffusionAppScreen'>) {
  // The initialiser function runs once per mount, so the screen keeps one writer through its
  // renders and the effect below doesn't run again because of it.
  const [writer] = useState(() => new PromptWriter(studio));
  const { models, importing } = useStore(studio.models.state);
  // Each value has its own selector, so that a change elsewhere in the studio, such as typing in
  // the prompt, doesn't render the whole screen again.
  const selectedId = useStore(studio.state, (state) => state.selectedId);
  const isReady = useStore(studio.state, (state) => state.isReady);
  const picture = useStore(studio.state, (state) => state.picture);
  const [sheet, setSheet] = useState<Sheet | null>(null);
  const [scrolled] = useState(() => new Animated.Value(0));
  const form = useRef<ScrollView>(null);
  useEffect(() => {
    // Does nothing if another screen is in front when the studio calls it.
    const openCloud = () => navigation.isFocused() && navigation.navigate('VeyraCloudScreen');
    void studio.open(openCloud);
    writer.open().catch(tellError);
    return () => void studio.close();
  }, [navigation, writer]);

  const model = selectedOf(models, selectedId);
  // Stands below the hooks, which must run in the same order in each render. The effect runs even
  // when nothing is shown, so the studio still opens.
  if (!model) return null;
  const { source, isIcon } = modelPicture(model);
  // Both the fields and the generate button hang on this, so they appear and vanish together.
  const canPaint = isReady && model.downloaded;
  return (
    <Screen>
      <ModelBackdrop picture={isIcon ? STABLEDIFFUSION_APP.thumbnail : source} scrolled={scrolled} />
      <Header
        title={t('Stable Diffusion')}
        text={t('Generate images locally with Stable Diffusion models')}
        onBack={goBackOrHome(navigation)}
      />
      <Body
        ref={form}
        aboveButtons
        keyboardShouldPersistTaps="handled"
        scrollEventThrottle={16}
        onScroll={(event) => scrolled.setValue(event.nativeEvent.contentOffset.y)}
      >
        <ModelFacts model={model} onSwitch={() => setSheet('models')} />
        {canPaint ? <PictureFields type={model.type} onWrite={() => setSheet('prompt')} /> : null}
        {picture ? (
          <Result
            key={picture}
            picture={picture}
            onShown={() => {
              // Waits a frame so that the height set by Result can be laid out before the scroll
              // looks for the end.
              if (studio.isFirstView()) requestAnimationFrame(() => form.current?.scrollToEnd({ animated: true }));
            }}
          />
        ) : null}
      </Body>
      {canPaint ? <GenerateButton /> : null}
      <SDModelSelectionBottomSheet
        visible={sheet === 'models'}
        selectedModelId={model.id}
        onSelectModel={({ id }) => {
          // Only the id is taken from the sheet's choice; the studio gets the entry from its own
          // list. An unknown id changes nothing and leaves the sheet open.
          const known = models.find((one) => one.id === id);
          if (!known) return;
          // Closes at once, without waiting for the model. If the selection fails, tellError gets
          // the error.
          setSheet(null);
          studio.selectModel(known).catch(tellError);
        }}
        onClose={() => setSheet(null)}
      />
      {sheet === 'prompt' ? <PromptSheet writer={writer} onClose={() => setSheet(null)} /> : null}
      {importing ? <BusyPopup>{importing}</BusyPopup> : null}
    </Screen>
  );
}

function GenerateButton() {
  // Subscribes here, so that a new status doesn't render the whole screen. The progress row
  // depends on status and the busy mark on isBusy, so one can show without the other.
  const { isBusy, status } = useStore(studio.state);
  return (
    <View style={styles.foot}>
      {status ? (
        <View style={styles.progress}>
          <Text as="note" aria-live="polite" style={styles.status}>
            {t(status)}
          </Text>
          <Text as="note" role="button" onPress={() => studio.stop()} style={styles.stop}>
            {t('Stop')}
          </Text>
        </View>
      ) : null}
      <Button icon="ph:paint-brush-fill" busy={isBusy} onPress={() => void studio.generateImage()}>
        {t('Generate Image')}
      </Button>
    </View>
  );
}

const styles = StyleSheet.create({
  foot: { gap: space.s, paddingHorizontal: space.xl, paddingBottom: space.l },
  progress: { flexDirection: 'row', justifyContent: 'center', gap: space.m },
  status: onPicture,
  stop: { color: colour.link },
});
