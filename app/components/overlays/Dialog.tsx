/*
 * Draws a centred modal card over a darkened backdrop. The caller owns the state: it passes
 * `visible` and has to react to `onClose`, since the card never hides itself. The type of `icon`
 * chooses between a coloured badge and a free picture, and its presence also widens the spacing
 * and allows the corner close button. Title and actions stay in place while long content scrolls
 * between them.
 */
import type { ReactElement, ReactNode } from 'react';
import { Modal, ScrollView, StyleSheet, View } from 'react-native';
import { IconButton } from '../controls/IconButton.tsx';
import { Icon, type IconName } from '../pictures/Icon.tsx';
import { Text } from '../text/Text.tsx';
import { colour, elevation, fadeEdges, glyphOnFill, radius, shade, space } from '../theme/theme.ts';

interface Props {
  title: string;
  /** Icon or picture at the top edge. Used for forms and choices, not for alerts. */
  icon?: IconName | ReactElement;
  /** Shows the icon in red. */
  danger?: boolean;
  visible?: boolean;
  /** Called by the close button, Escape and the back button. Without it, the user must press one of the `actions`. */
  onClose?: () => void;
  /** Buttons at the bottom, each with `share`. The safe one comes first. */
  actions?: ReactNode;
  /** A text or form fields. */
  children?: ReactNode;
}

/**
 * Two shadows without an offset: a solid ring of 6 in the card's colour, which looks like a gap
 * around the badge, and a wide blur in the badge's own colour. The appended `66` is a hex alpha of
 * 102 / 255, or 40%, so `light` has to be a six-digit hex colour.
 */
const glow = (light: string) => `0 0 0 6px ${colour.dialog}, 0 0 48px ${light}66`;

/**
 * The close button needs both `icon` and `onClose`; without an icon, a dialog is left through its
 * actions, Escape or the back button. A plain string as `children` becomes a centred message,
 * while elements are rendered as they are. With no children, or an empty string, the scroll view
 * is omitted and the title gets the bottom margin instead.
 */
export function Dialog({ title, icon, danger, visible = true, onClose, actions, children }: Props) {
  // Colours both the badge and its glow. It has no effect on an icon that is passed as an element.
  const light = danger ? colour.danger : colour.primary;
  return (
    <Modal transparent visible={visible} animationType="fade" onRequestClose={onClose} aria-label={title}>
      <View style={styles.backdrop}>
        <View style={[styles.card, icon && styles.withBadge]}>
          {typeof icon === 'object' ? <View style={styles.picture}>{icon}</View> : null}
          {typeof icon === 'string' ? (
            <View style={[styles.badge, { backgroundColor: light, boxShadow: glow(light) }]}>
              <View style={glyphOnFill}>
                <Icon name={icon} size={30} />
              </View>
            </View>
          ) : null}
          <Text as="dialog" role="heading" style={[styles.title, !children && styles.alone]}>
            {title}
          </Text>
          {children ? (
            <ScrollView style={styles.scroller} contentContainerStyle={[styles.content, icon && styles.form]}>
              {typeof children === 'string' ? <Text style={styles.message}>{children}</Text> : children}
            </ScrollView>
          ) : null}
          {actions ? <View style={styles.actions}>{actions}</View> : null}
          {icon && onClose ? (
            <IconButton icon="ph:x" label="Close" size={18} touchMargin={4} onPress={onClose} style={styles.close} />
          ) : null}
        </View>
      </View>
    </Modal>
  );
}

/**
 * The badge is 68 high and starts at -34, so half of it stands above the card. The top padding of
 * 60 then leaves 26 between badge and title. The backdrop's vertical padding of 48 keeps room for
 * the protruding half even when the card has its full height.
 */
const styles = StyleSheet.create({
  backdrop: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    paddingVertical: 48,
    backgroundColor: shade(0.7),
  },
  card: {
    width: '85%',
    minWidth: 280,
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
  close: { position: 'absolute', top: 10, right: 10, width: 36, height: 36, backgroundColor: colour.raised },
  title: { textAlign: 'center', marginHorizontal: space.xl },
  alone: { marginBottom: space.xl },
  scroller: { flexGrow: 0, flexShrink: 1, ...fadeEdges(space.s) },
  content: { paddingTop: space.s, paddingBottom: space.xl, paddingHorizontal: space.xl },
  form: { paddingTop: space.xl },
  message: { textAlign: 'center', color: colour.secondaryText },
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
