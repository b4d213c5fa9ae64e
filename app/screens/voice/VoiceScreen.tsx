import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { space } from '../../components/theme/theme.ts';

interface Props {
  title: string;
  text: string;
  picture: string;
  onBack: () => void;
  children: ReactNode;
}

/** The frame of the mini-apps that bring voices. */
export function VoiceScreen({ title, text, picture, onBack, children }: Props) {
  const { t } = useTranslation();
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
