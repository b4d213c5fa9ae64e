import { type ReactNode, useId } from 'react';
import { Modal, Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colour, float, radius, space, type } from './dialogTheme.ts';

interface Props {
  title: string;
  message?: string;
  /** Called on Escape and the back button. */
  onClose?: () => void;
  /** Also on a press beside the dialog. */
  closesBeside?: boolean;
  children?: ReactNode;
  /** The buttons at the foot. */
  actions: ReactNode;
}

/** In characters, about three lines. Longer messages are aligned left. */
const SHORT = 120;

export function Dialog({ title, message, onClose, closesBeside, children, actions }: Props) {
  const id = useId();
  return (
    <Modal
      transparent
      animationType="fade"
      onRequestClose={onClose}
      aria-label={title || message}
      aria-describedby={title && message ? id : undefined}
    >
      <View style={styles.backdrop}>
        <Pressable
          style={StyleSheet.absoluteFill}
          accessible={false}
          tabIndex={-1}
          onPress={closesBeside ? onClose : undefined}
        />
        <View style={styles.card}>
          <ScrollView style={styles.scroll} contentContainerStyle={styles.content}>
            {title ? (
              <Text role="heading" style={[type.dialog, styles.centred]}>
                {title}
              </Text>
            ) : null}
            {message ? (
              <Text id={id} style={[type.body, styles.message, message.length > SHORT && styles.long]}>
                {message}
              </Text>
            ) : null}
            {children}
          </ScrollView>
          <View style={styles.actions}>{actions}</View>
        </View>
      </View>
    </Modal>
  );
}

const styles = StyleSheet.create({
  backdrop: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: colour.backdrop },
  card: {
    width: '85%',
    maxWidth: 420,
    maxHeight: '85%',
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.dialog,
    ...float,
  },
  scroll: { flexGrow: 0, flexShrink: 1 },
  content: { gap: space.s, padding: space.xl },
  centred: { textAlign: 'center' },
  message: { textAlign: 'center', color: colour.secondaryText, userSelect: 'text' },
  long: { textAlign: 'left' },
  actions: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: space.m,
    paddingVertical: space.l,
    paddingHorizontal: space.xl,
    borderTopWidth: 1,
    borderTopColor: colour.field,
  },
});
