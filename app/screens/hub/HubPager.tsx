/*
 * Draws the previous and next arrows around the page count. It keeps no page of its own: a press
 * reports the wanted page, and the display changes once the caller passes the new number.
 */
import { StyleSheet, View } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, elevation, radius, shade } from '../../../design/theme.ts';
import { Gradient } from '../../components/pictures/Gradient.tsx';
import { t } from '../../i18n/translation.ts';

interface Props {
  /** Starting at 0. */
  page: number;
  pages: number;
  disabled: boolean;
  /**
   * Receives the target page, also counted from 0.
   */
  onChange: (page: number) => void;
}

/** Shown over the bottom of the grid. */
export function HubPager({ page, pages, disabled, onChange }: Props) {
  const arrow = (icon: 'ph:caret-left' | 'ph:caret-right', label: string, next: number) => {
    // With 3 pages, page 0 turns off the left arrow (next is -1) and page 2 the right one (next is
    // 3). With 0 pages both are off, and the label reads "Page 1 of 1".
    const isOff = disabled || next < 0 || next >= pages;
    return (
      <IconButton
        icon={icon}
        label={label}
        size={20}
        color={isOff ? colour.text : colour.primary}
        disabled={isOff}
        onPress={() => onChange(next)}
      />
    );
  };
  return (
    <Gradient colors={[shade(0), shade(0.85)]} style={styles.fade}>
      <View style={styles.pager} role="navigation" aria-label={t('Pages')}>
        {arrow('ph:caret-left', 'Previous page', page - 1)}
        <Text as="strong">{t('Page {{page}} of {{pages}}', { page: page + 1, pages: pages || 1 })}</Text>
        {arrow('ph:caret-right', 'Next page', page + 1)}
      </View>
    </Gradient>
  );
}

/**
 * With box-none the fade itself takes no touches, so tiles beneath it can still be pressed, while
 * the arrows keep working.
 */
const styles = StyleSheet.create({
  fade: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    alignItems: 'center',
    paddingTop: 40,
    paddingBottom: 16,
    pointerEvents: 'box-none',
  },
  pager: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: 52,
    paddingHorizontal: 6,
    borderRadius: radius.full,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.background,
    ...elevation.float,
  },
});
