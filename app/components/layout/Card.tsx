import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, edge, elevation, radius, roomForText, shine, space, textRow } from '../../../design/theme.ts';
import { useIsNarrow } from './useIsNarrow.ts';

interface Props {
  /** An icon name or an element. */
  lead: IconName | ReactNode;
  title: string;
  detail?: string;
  /** Element at the right, such as a button or a progress ring. */
  end?: ReactNode;
  /** Opens another screen: shows an arrow. */
  opens?: boolean;
  /** Shows a blue outline. */
  chosen?: boolean;
  /** For adding something new: shows a dashed outline. */
  adds?: boolean;
  /** For two cards in a row: centres icon and title. */
  half?: boolean;
  disabled?: boolean;
  onPress?: () => void;
}

const isIcon = (lead: Props['lead']): lead is IconName => typeof lead === 'string';

/** A card with picture, title, details and one control. Without `onPress` it is not a button. */
export function Card({ lead, title, detail, end, opens, chosen, adds, half, disabled, onPress }: Props) {
  const isNarrow = useIsNarrow();
  const Box = onPress ? Press : View;
  // A button can't contain another one, so the control at the right is outside of it.
  return (
    <View style={[styles.card, chosen && styles.chosen, adds && styles.adds]}>
      <Box style={[styles.main, half && styles.middle]} {...(onPress && { onPress, disabled, 'aria-current': chosen })}>
        {isIcon(lead) ? (
          <View style={styles.badge}>
            <Icon name={lead} color={colour.primary} />
          </View>
        ) : (
          lead
        )}
        <View style={half ? styles.short : styles.text}>
          <Text as="label" numberOfLines={3} style={chosen && styles.blue}>
            {title}
          </Text>
          {detail ? <Text as="note">{detail}</Text> : null}
        </View>
        {opens && !isNarrow ? <Icon name="ph:caret-right" size={18} color={colour.muted} /> : null}
      </Box>
      {end ? <View style={styles.end}>{end}</View> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  card: {
    ...textRow,
    minHeight: 68,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
    ...elevation.card,
  },
  main: {
    ...roomForText(78),
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    minHeight: 66,
    paddingVertical: space.m,
    paddingHorizontal: edge.card,
    borderRadius: radius.l,
  },
  end: { marginVertical: space.xs, paddingRight: space.l },
  chosen: { borderColor: colour.tintLine },
  adds: {
    borderStyle: 'dashed',
    borderColor: shine(0.22),
    backgroundColor: colour.thinGlass,
    boxShadow: 'none',
  },
  badge: {
    width: 44,
    height: 44,
    borderRadius: radius.m,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colour.tint,
  },
  middle: { justifyContent: 'center' },
  text: { flex: 1, gap: 2 },
  short: { flexShrink: 1 },
  blue: { color: colour.primary },
});
