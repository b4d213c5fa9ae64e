/*
 * Lays out a voice mini-app: a Screen with the given picture, a header with the back action, and
 * below it a column that takes the remaining height for the caller's children. Title and text go
 * through t here, so callers pass them untranslated.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { space } from '../../../design/theme.ts';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { t } from '../../i18n/translation.ts';

interface Props {
  title: string;
  text: string;
  picture: string;
  onBack: () => void;
  children: ReactNode;
}

/** The frame of all mini-apps for voices. */
export function VoiceScreen({ title, text, picture, onBack, children }: Props) {
  return (
    <Screen picture={picture} cover={0.85}>
      <Header title={t(title)} text={t(text)} onBack={onBack} />
      <View style={styles.content}>{children}</View>
    </Screen>
  );
}

const styles = StyleSheet.create({
  content: { flex: 1, gap: space.m, paddingTop: space.l, paddingHorizontal: space.xs },
});
