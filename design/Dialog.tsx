import { type ReactElement, type ReactNode, useId } from 'react';
import { Modal, Pressable, ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { CloseButton } from './CloseButton.tsx';
import { Icon, type IconName } from './Icon.tsx';
import { Text } from './Text.tsx';
import { colour, elevation, fadeEdges, glyphOnFill, radius, shade, space } from './theme.ts';

interface Props {
  title: string;
  /** Long messages are aligned left. */
  message?: string;
  /** Icon or picture at the top edge. Used for forms and choices, not for alerts. */
  icon?: IconName | ReactElement;
  /** Shows the icon in red. */
  danger?: boolean;
  visible?: boolean;
  /** Called by the close button, Escape and the back button. Without it, the user must press one of the `actions`. */
  onClose?: () => void;
  /** Also closes the dialog when the user presses beside it. */
  closesBeside?: boolean;
  /** Buttons at the bottom, each with `share`. The safe one comes first. */
  actions?: ReactNode;
  children?: ReactNode;
}

/** In characters, about three lines. */
const SHORT = 120;

/** In points. Also a usual window at a zoom of 200 %. */
const LOW_WINDOW = 500;

const glow = (light: string) => `0 0 0 6px ${colour.dialog}, 0 0 48px ${light}66`;

export function Dialog({
  title,
  message,
  icon,
  danger,
  visible = true,
  onClose,
  closesBeside,
  actions,
  children,
}: Props) {
  const id = useId();
  const isLow = useWindowDimensions().height < LOW_WINDOW;
  const hasContent = Boolean(message || children);
  const light = danger ? colour.danger : colour.primary;
  return (
    <Modal
      transparent
      visible={visible}
      animationType="fade"
      onRequestClose={onClose}
      aria-label={title || message}
      aria-describedby={title && message ? id : undefined}
    >
      <View style={[styles.backdrop, isLow && (icon ? styles.lowWithBadge : styles.low)]}>
        {closesBeside ? (
          <Pressable style={StyleSheet.absoluteFill} accessible={false} tabIndex={-1} onPress={onClose} />
        ) : null}
        <View style={[styles.card, icon && styles.withBadge]}>
          {typeof icon === 'object' ? <View style={styles.picture}>{icon}</View> : null}
          {typeof icon === 'string' ? (
            <View style={[styles.badge, { backgroundColor: light, boxShadow: glow(light) }]}>
              <View style={glyphOnFill}>
                <Icon name={icon} size={30} />
              </View>
            </View>
          ) : null}
          {title ? (
            <Text as="dialog" role="heading" style={[styles.title, !hasContent && styles.alone]}>
              {title}
            </Text>
          ) : null}
          {hasContent ? (
            <ScrollView style={styles.scroller} contentContainerStyle={[styles.content, icon && styles.form]}>
              {message ? (
                <Text
                  id={id}
                  selectable
                  style={[styles.message, message.length > SHORT && styles.long, children ? styles.above : undefined]}
                >
                  {message}
                </Text>
              ) : null}
              {children}
            </ScrollView>
          ) : null}
          {actions ? <View style={styles.actions}>{actions}</View> : null}
          {icon && onClose ? <CloseButton onPress={onClose} style={styles.close} /> : null}
        </View>
      </View>
    </Modal>
  );
}

const styles = StyleSheet.create({
  backdrop: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    paddingVertical: 48,
    backgroundColor: shade(0.7),
  },
  low: { paddingVertical: space.m },
  lowWithBadge: { paddingTop: 36, paddingBottom: space.m },
  card: {
    width: '85%',
    minWidth: 'min(280px, 96%)' as unknown as number,
    maxWidth: 420,
    maxHeight: '100%',
    paddingTop: space.xl,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.dialog,
    ...elevation.float,
  },
  withBadge: { paddingTop: 60 },
  badge: {
    position: 'absolute',
    top: -34,
    alignSelf: 'center',
    width: 68,
    height: 68,
    borderRadius: radius.full,
    alignItems: 'center',
    justifyContent: 'center',
  },
  picture: { position: 'absolute', top: -34, alignSelf: 'center' },
  close: { position: 'absolute', top: 10, right: 10 },
  title: { textAlign: 'center', marginHorizontal: space.xl },
  alone: { marginBottom: space.xl },
  scroller: { flexGrow: 0, flexShrink: 1, ...fadeEdges(space.s) },
  content: { paddingTop: space.s, paddingBottom: space.xl, paddingHorizontal: space.xl },
  form: { paddingTop: space.xl },
  message: { textAlign: 'center', color: colour.secondaryText },
  long: { textAlign: 'left' },
  above: { marginBottom: space.s },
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
