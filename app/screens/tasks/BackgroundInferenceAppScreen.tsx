/*
 * Tells the user what background inference does and offers one button that stops the background
 * work. The screen holds no state: opening it asks for permission to show notifications, and the
 * button hands over to stopBackgroundWork without waiting for a result.
 */
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, elevation, radius, space } from '../../../design/theme.ts';
import { Body } from '../../components/layout/Body.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { t } from '../../i18n/translation.ts';
import { NotificationService } from '../../services/notifications/NotificationService.ts';
import { stopBackgroundWork } from '../../services/tasks/stopBackgroundWork.ts';

/**
 * These are the English source strings, and t looks up each one while drawing. The text also
 * serves as the React key, so two equal paragraphs would clash.
 */
const WHAT_IT_DOES = [
  'This app moves the inference engine to a background thread. While Veyra is generating her response (also known as inferencing), a persistent notification will appear on your screen. While this is active, you are free to switch to other apps on your phone. Veyra will continue her generating in the background.',
  'Once the response is ready, Veyra will send you a notification that leads you back to the conversation.',
];

/** Explains background work, and can stop it. */
export default function BackgroundInferenceAppScreen({ navigation }: ScreenProps<'BackgroundInferenceAppScreen'>) {
  // The texts below promise notifications, so the permission is requested once, when the screen
  // mounts. Without void the effect would return a promise, where React accepts a cleanup function
  // or nothing. A rejected request is logged and leaves the screen usable.
  useEffect(() => void NotificationService.requestPermission().catch(console.error), []);
  return (
    <Screen picture="apps/backgroundinference/thumbnail.jpg" focus="80%" cover={0.7}>
      <Header
        title={t('Background Inference')}
        text={t('Move inference engine to a background thread')}
        onBack={navigation.goBack}
      />
      <Body gap={space.xl}>
        <View style={styles.panel}>
          {WHAT_IT_DOES.map((text) => (
            <Text key={text} as="note">
              {t(text)}
            </Text>
          ))}
        </View>
        <Button kind="danger" onPress={() => void stopBackgroundWork()}>
          {t('Kill All Background Tasks')}
        </Button>
      </Body>
    </Screen>
  );
}

/**
 * The card's elevation is spread last, so its keys would win over equal ones above it.
 */
const styles = StyleSheet.create({
  panel: {
    gap: space.m,
    padding: space.l,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
    ...elevation.card,
  },
});
