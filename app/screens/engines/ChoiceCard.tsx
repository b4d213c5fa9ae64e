/*
 * Provides the card used for entries of sheets and dialogs, and the buttons that go along its
 * bottom. The card splits into a main area, an optional element at its right and an optional row
 * of actions, and just the main area reacts to the card's own press. Callers pass the buttons as
 * children, so the card does not need to know what they do.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, edge, radius, roomForText, space, textRow } from '../../../design/theme.ts';
import { Tag } from '../../components/layout/Tag.tsx';

interface Props {
  picture: ReactNode;
  title: string;
  /**
   * Each line is also its React key, so the lines of one card must differ from each other. The
   * same holds for `tags`.
   */
  lines?: readonly string[];
  tags?: readonly string[];
  /** The one in use. */
  chosen?: boolean;
  /**
   * Without it the main area is a plain view that cannot be pressed.
   */
  onPress?: () => void;
  /** A separate button at the right. */
  end?: ReactNode;
  /** Further actions, at the bottom. */
  children?: ReactNode;
}

/** An entry of a sheet or a dialog. */
export function ChoiceCard({ picture, title, lines = [], tags = [], chosen, onPress, end, children }: Props) {
  // Chosen by the presence of a handler, so a card that does nothing is not presented as a button.
  const Box = onPress ? Press : View;
  // `end` and the actions lie outside the box, so pressing them does not also select the card.
  // `aria-current` is passed along with the handler, so a card without one shows its state by
  // colour alone.
  return (
    <View style={[styles.card, chosen && styles.chosen]}>
      <View style={styles.row}>
        <Box style={styles.main} {...(onPress && { onPress, 'aria-current': chosen })}>
          {picture}
          <View style={styles.words}>
            <Text as="label" numberOfLines={3} style={chosen && styles.blue}>
              {title}
            </Text>
            {lines.map((line) => (
              <Text key={line} as="note">
                {line}
              </Text>
            ))}
            {tags.length ? (
              <View style={styles.tags}>
                {tags.map((tag) => (
                  <Tag key={tag}>{tag}</Tag>
                ))}
              </View>
            ) : null}
          </View>
        </Box>
        {end}
      </View>
      {children ? <View style={styles.actions}>{children}</View> : null}
    </View>
  );
}

interface ActionProps {
  icon: IconName;
  /**
   * The label of the button, limited to plain text because it is put straight into a text element.
   */
  children: string;
  /** The main action of the card. */
  main?: boolean;
  danger?: boolean;
  onPress: () => void;
}

/** A button at the bottom of a card. */
export function CardAction({ icon, children, main, danger, onPress }: ActionProps) {
  // `main` goes before `danger`: an action with both gets the primary colour. With neither it gets
  // the secondary text colour.
  const shade = main ? colour.primary : danger ? colour.danger : colour.secondaryText;
  return (
    <Press onPress={onPress} style={[styles.action, main && styles.mainAction]}>
      <Icon name={icon} size={18} color={shade} />
      <Text as="strong" style={[styles.actionText, { color: shade }]}>
        {children}
      </Text>
    </Press>
  );
}

/**
 * The transparent border keeps a card the same size when it becomes the chosen one. In `row` and
 * `main` the shared styles are spread first, so the values after them take precedence. Actions
 * grow to share a line and wrap when they do not fit; `maxWidth` keeps a long label within the
 * card, where `flexShrink` lets its text wrap.
 */
const styles = StyleSheet.create({
  card: {
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: 'transparent',
    backgroundColor: colour.raised,
  },
  chosen: { borderColor: colour.tintLine, backgroundColor: colour.tint },
  row: { ...textRow, paddingRight: space.s },
  main: {
    ...roomForText(78),
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    minHeight: 66,
    paddingVertical: space.m,
    paddingLeft: edge.card,
    paddingRight: space.s,
    borderRadius: radius.l,
  },
  words: { flex: 1, gap: 2, overflowWrap: 'anywhere' },
  blue: { color: colour.primary },
  tags: { flexDirection: 'row', flexWrap: 'wrap', gap: 6, marginTop: 6 },
  actions: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: space.s,
    paddingHorizontal: space.s,
    paddingBottom: space.s,
  },
  action: {
    flexGrow: 1,
    maxWidth: '100%',
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    minHeight: 44,
    paddingHorizontal: space.m,
    borderRadius: radius.m,
  },
  actionText: { flexShrink: 1 },
  mainAction: { backgroundColor: colour.tint },
});
