/*
 * Shows a floating panel of rows at the right edge, above a faint backdrop that closes it when
 * pressed; the caller controls `visible`, and long content scrolls inside the panel.
 */
import type { ReactNode } from 'react';
import { Modal, Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { colour, elevation, radius, shade } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';

interface Props {
  visible: boolean;
  onClose: () => void;
  /** Distance from the window's top, in points or percent. */
  top?: number | `${number}%`;
  width?: number | `${number}%`;
  /** Usually `SettingButton` elements. */
  children: ReactNode;
}

/** A menu at the right of the screen. */
export function Menu({ visible, onClose, top = '7%', width = '65%', children }: Props) {
  // The backdrop comes before the panel as its sibling, so the panel lies on top and a press
  // inside it doesn't close the menu. The backdrop is hidden from the keyboard and screen readers,
  // which can use the modal's own close request.
  return (
    <Modal transparent visible={visible} animationType="fade" onRequestClose={onClose} aria-label={t('Menu')}>
      <Pressable style={styles.backdrop} onPress={onClose} tabIndex={-1} aria-hidden />
      <View style={[styles.panel, { top, width }]} role="menu">
        <ScrollView contentContainerStyle={styles.rows}>{children}</ScrollView>
      </View>
    </Modal>
  );
}

/**
 * With the default `top` of 7%, the tallest panel ends at 87% of the window. A `top` above 20%
 * could push a full panel over the lower edge.
 */
const styles = StyleSheet.create({
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: shade(0.1), cursor: 'auto' },
  panel: {
    position: 'absolute',
    right: 12,
    maxWidth: '90%',
    maxHeight: '80%',
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.secondaryBg,
    overflow: 'hidden',
    ...elevation.float,
  },
  rows: { paddingVertical: 4, paddingHorizontal: 16 },
});
