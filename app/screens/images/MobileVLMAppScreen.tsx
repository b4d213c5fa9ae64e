/*
 * Lets the user choose a picture and shows the description the vision model gives for it, with the
 * time it took. A PictureDescriber does the work and publishes its state through a store; the
 * screen renders from that store. Both the button and the picture area start the same action.
 */
import { useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, space } from '../../../design/theme.ts';
import { Body } from '../../components/layout/Body.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { goBackOrHome } from '../../components/navigation/goBackOrHome.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { t } from '../../i18n/translation.ts';
import { MOBILEVLM_APP } from '../../models/apps/VEYRA_APPS.ts';
import { PictureDescriber } from '../../services/imagegen/studio/PictureDescriber.ts';
import { formatDecimals } from '../../services/utils/numbers.ts';
import { PicturePlace } from './PicturePlace.tsx';

/** Tests the vision model with a picture. */
export default function MobileVLMAppScreen({ navigation }: ScreenProps<'MobileVLMAppScreen'>) {
  // Created once per mounted screen, so results survive renders but a newly opened screen starts
  // with a fresh describer.
  const [reader] = useState(() => new PictureDescriber());
  // The text holds either the description or an error message; isError decides only its colour.
  const { picture, isBusy, text, isError, ms } = useStore(reader.state);
  // Nobody awaits this promise, so a failure is caught and logged here and does not become an
  // unhandled rejection.
  const choose = () => void reader.choosePicture().catch(console.warn);
  // The waiting notice covers only the time until the picture is there. After that the picture is
  // shown, and the busy button alone tells that work goes on. The time is hidden while busy and
  // given in seconds: 1534 ms is formatted from 1.534 with two decimals. The live region lets
  // screen readers announce the result when it arrives.
  return (
    <Screen picture={MOBILEVLM_APP.thumbnail} focus="80%" cover={0.8}>
      <Header title="MobileVLM" text={t('Image recognition with MobileVLM')} onBack={goBackOrHome(navigation)} />
      <Body gap={space.xl}>
        <Hint>
          {t(
            'Describes an image using MobileVLM on your device. Test this feature by selecting an image from your gallery below.',
          )}
        </Hint>
        <Button icon="ph:image" busy={isBusy} onPress={choose}>
          {t('Choose an image')}
        </Button>
        <PicturePlace
          picture={picture}
          height={250}
          onPress={choose}
          waiting={
            isBusy && !picture ? (
              <>
                <ActivityIndicator size={36} color={colour.primary} />
                <Text>{t('Looking at your image')}</Text>
              </>
            ) : undefined
          }
        />
        <View style={styles.result} aria-live="polite">
          {text ? <Text style={[styles.middle, isError && styles.error]}>{text}</Text> : null}
          {isBusy ? null : (
            <Text as="small" style={styles.middle}>
              {`${t('Time taken to describe image: ')}${formatDecimals(ms / 1000, 2)}s`}
            </Text>
          )}
        </View>
      </Body>
    </Screen>
  );
}

/**
 * The middle style is shared by the result and the time below it.
 */
const styles = StyleSheet.create({
  result: { gap: space.l },
  middle: { textAlign: 'center' },
  error: { color: colour.error },
});
