import type { ReactNode } from 'react';
import { Modal, Pressable, StyleSheet, Text, View } from 'react-native';
import { t } from '../translation.ts';
import { colour, float, radius, space, type } from './dialogTheme.ts';
import { GlyphButton } from './Pressable.tsx';

interface Props {
  title: string;
  onClose(): void;
  children: ReactNode;
}

/** Rises from the lower edge; closes on the back button and on a press beside it. */
export function Sheet({ title, onClose, children }: Props) {
  return (
    <Modal transparent animationType="fade" onRequestClose={onClose} aria-label={title}>
      <Pressable style={styles.backdrop} accessible={false} tabIndex={-1} onPress={onClose} />
      <View style={styles.sheet}>
        <View style={styles.head}>
          <Text style={[type.heading, styles.title]} numberOfLines={1}>
            {title}
          </Text>
          <GlyphButton glyph="close" label={t('Close')} onPress={onClose} />
        </View>
        {children}
      </View>
    </Modal>
  );
}

const styles = StyleSheet.create({
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: colour.sheetBackdrop },
  sheet: {
    marginTop: 'auto',
    maxHeight: '80%',
    paddingHorizontal: space.xl,
    paddingBottom: space.xl,
    borderTopLeftRadius: radius.sheet,
    borderTopRightRadius: radius.sheet,
    borderTopWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.sheet,
    ...float,
    animationKeyframes: { '0%': { transform: [{ translateY: '60%' }] } },
    animationDuration: '320ms',
    animationTimingFunction: 'cubic-bezier(0.2, 0.8, 0.2, 1)',
  },
  head: { flexDirection: 'row', alignItems: 'center', paddingVertical: space.l },
  // As wide a margin as the button at the right, so that the title stays in the middle.
  title: { flex: 1, textAlign: 'center', marginLeft: 36 },
});
