/*
 * Lets the user pick an upscaler type and an image, then follows the work until the result can be
 * saved. Type, progress and picture live in the shared upscaling object, so this screen only
 * displays that state and calls its methods. The controls follow from it: a running job offers
 * Stop, a picture without a running job offers saving, and otherwise neither is shown.
 */
import { ActivityIndicator } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, space } from '../../../design/theme.ts';
import { Choices } from '../../components/controls/Choices.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { goBackOrHome } from '../../components/navigation/goBackOrHome.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { Ring } from '../../components/pictures/Ring.tsx';
import { t } from '../../i18n/translation.ts';
import { IMAGE_UPSCALER_APP } from '../../models/apps/VEYRA_APPS.ts';
import { UpscalerType } from '../../services/imagegen/SDSettings.ts';
import { upscaling } from '../../services/imagegen/studio/Upscaling.ts';
import { PicturePlace } from './PicturePlace.tsx';
import { useUpscalers } from './upscalers.ts';

/**
 * Indexed directly by the selected type, so a new type that can be selected needs an entry here
 * too.
 */
const NOTES = {
  [UpscalerType.REALSR]: 'Image upscaler designed to upscale realistic photos.',
  [UpscalerType.REAL_ESRGANv3_ANIME]: 'Image upscaler designed to upscale anime or drawings.',
  [UpscalerType.REAL_ESRGAN]: 'General image upscaler. Slower, requires high end phone.',
};

/** Upscales the user's photos. */
export default function ImageUpscalerAppScreen({ navigation }: ScreenProps<'ImageUpscalerAppScreen'>) {
  // Because the state belongs to a module and not to this component, unmounting the screen does
  // not by itself discard it.
  const { type, isRunning, progress, picture } = useStore(upscaling.state);
  // Shared by the button and the picture area, so both start the same action. It passes no type,
  // as the choice has already been written to the store.
  const choose = () => void upscaling.upscaleImage();
  // Choosing a type sets just that field; zustand merges it and leaves progress and picture alone.
  // useUpscalers is called while rendering, so the section that contains it must not become
  // conditional.
  return (
    <Screen picture={IMAGE_UPSCALER_APP.thumbnail} focus="80%" cover={0.8}>
      <Header
        title={t('Image Upscaler')}
        text={t('Upscales any image to x4 resolution')}
        onBack={goBackOrHome(navigation)}
      />
      <Body gap={space.xl}>
        <Section title={t('Upscaler Type')} gap={space.m}>
          <Choices
            label={t('Upscaler Type')}
            options={useUpscalers()}
            value={type}
            onChange={(chosen) => upscaling.state.setState({ type: chosen })}
          />
          <Hint tone={type === UpscalerType.REAL_ESRGAN ? 'warning' : 'info'}>{t(NOTES[type])}</Hint>
        </Section>
        <Button icon="ph:image" onPress={choose}>
          {t('Choose an image')}
        </Button>
        <PicturePlace
          picture={picture}
          height={360}
          onPress={choose}
          waiting={isRunning ? <Waiting share={progress} /> : undefined}
        />
        {isRunning ? (
          <Button kind="quiet" icon="ph:stop-fill" onPress={() => upscaling.stop()}>
            {t('Stop')}
          </Button>
        ) : picture ? (
          <Button kind="quiet" icon="ph:download-simple" onPress={() => void upscaling.saveToAlbum()}>
            {t('Save to Album')}
          </Button>
        ) : null}
      </Body>
    </Screen>
  );
}

/**
 * Takes the progress as a fraction, where 1 is complete.
 */
function Waiting({ share }: { share: number }) {
  // At 0 there is nothing to measure yet, so a plain spinner stands in for an empty ring.
  if (!share) return <ActivityIndicator size={56} color={colour.primary} />;
  // The ring gets the exact fraction and the label a rounded one: 0.426 is shown as 43%.
  return (
    <Ring share={share} size={72} width={5} label={t('Upscaling image...')}>
      <Text as="strong">{`${Math.round(share * 100)}%`}</Text>
    </Ring>
  );
}
