import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { phone } from '../../../phone/ports/phone.ts';
import { Button } from '../../components/controls/Button.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { Text } from '../../components/text/Text.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { colour, elevation, radius, space } from '../../components/theme/theme.ts';
import { BACKGROUND_TUTORIAL_URL } from '../../config/services.ts';
import { BackgroundPermission } from '../../services/tasks/BackgroundPermission.ts';

const WHAT_IT_DOES = [
  'This app moves the inference engine to a background thread. While Veyra is generating her response (also known as inferencing), a persistent notification will appear on your screen. While this is active, you are free to switch to other apps on your phone. Veyra will continue her generating in the background.',
  'Once the response is ready, Veyra will send you a notification that leads you back to the conversation.',
];
const HOW_TO_ALLOW =
  'Enabling this feature requires you to go to your settings and enable: "Appear on top" or "Allow Veyra to display over other apps". Note this is an app specific setting in the Android system, not a system wide setting.';
const WITH_VIDEO = 'Follow the video tutorial below. If you see an error below, it means your setting is not enabled.';
const WITHOUT_VIDEO = 'If you see an error below, it means your setting is not enabled.';

/** What background work is, and whether this phone allows it. */
export default function BackgroundInferenceAppScreen({ navigation }: ScreenProps<'BackgroundInferenceAppScreen'>) {
  const { t } = useTranslation();
  const [permission] = useState(() => new BackgroundPermission());
  const { isGranted, status } = useStore(permission.state);
  useEffect(() => void permission.open(), [permission]);
  // The user may come back from the settings.
  useFocusEffect(useCallback(() => void permission.check(), [permission]));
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
        <Button kind="danger" onPress={() => void permission.killAllWidgets()}>
          {t('Kill All Background Tasks')}
        </Button>
        <View style={styles.panel}>
          <Text as="note">{t(HOW_TO_ALLOW)}</Text>
          <Text as="note">{t(BACKGROUND_TUTORIAL_URL ? WITH_VIDEO : WITHOUT_VIDEO)}</Text>
          <Text as="strong" aria-live="polite" style={{ color: isGranted ? colour.good : colour.error }}>
            {t(status)}
          </Text>
        </View>
        {BACKGROUND_TUTORIAL_URL ? (
          <Button
            kind="quiet"
            soft
            icon="ph:play-circle"
            onPress={() => void phone.links.open(BACKGROUND_TUTORIAL_URL)}
          >
            {t('Video tutorial')}
          </Button>
        ) : null}
      </Body>
    </Screen>
  );
}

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
