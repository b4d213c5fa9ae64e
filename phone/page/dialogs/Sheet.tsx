import type { ReactNode } from 'react';
import { Modal, Pressable, StyleSheet, View } from 'react-native';
import { CloseButton } from '../../../design/CloseButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, elevation, motion, radius, shade, space } from '../../../design/theme.ts';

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
          <Text as="heading" style={styles.title} numberOfLines={1}>
            {title}
          </Text>
          <CloseButton onPress={onClose} />
        </View>
        {children}
      </View>
    </Modal>
  );
}

const styles = StyleSheet.create({
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: shade(0.6) },
  sheet: {
    marginTop: 'auto',
    maxHeight: '80%',
    paddingHorizontal: space.xl,
    paddingBottom: space.xl,
    borderTopLeftRadius: radius.xl,
    borderTopRightRadius: radius.xl,
    borderTopWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.sheet,
    ...elevation.float,
    animationKeyframes: { '0%': { transform: [{ translateY: '60%' }] } },
    animationDuration: `${motion.move}ms`,
    animationTimingFunction: motion.curve,
  },
  head: { flexDirection: 'row', alignItems: 'center', paddingVertical: space.l },
  // As wide a margin as the button at the right, so that the title stays in the middle.
  title: { flex: 1, textAlign: 'center', marginLeft: 36 },
});
