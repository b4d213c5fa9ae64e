/*
 * Draws one expression of a Live2D model, with a button that plays it and another that opens a
 * strip of emotions to link to it. The row has no state of its own: the store of the library says
 * which expression is played and which picker is open, and the linked emotions come in as a prop.
 * Presses only call the library, so the row changes when the store or the prop does.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onFill, radius, space } from '../../../design/theme.ts';
import { FilterPill } from '../../components/controls/FilterPill.tsx';
import { HorizontalScroller } from '../../components/layout/HorizontalScroller.tsx';
import { t } from '../../i18n/translation.ts';
import { SENTIMENT_LABELS } from '../../models/sentiments.ts';
import { type Live2DModels, labelSummary, labelsOf } from '../../services/avatars/Live2DModels.ts';

interface Props {
  /**
   * Identifies the expression in the store and in calls to the library, which therefore get it
   * untranslated. Only the text on the button is translated.
   */
  name: string;
  /** From the map of the model, separated by commas. */
  labels: string | undefined;
  library: Live2DModels;
}

/** An expression of a model, and the emotions that trigger it. */
export function ExpressionRow({ name, labels, library }: Props) {
  // Both selectors return a boolean, so a change in the store redraws only the rows whose answer
  // changes. The store holds a single name for the open picker, so opening one row closes the one
  // that was open before.
  const isPlayed = useStore(library.state, ({ playedExpression }) => playedExpression === name);
  const isOpen = useStore(library.state, ({ openPicker }) => openPicker === name);
  const chosen = labelsOf(labels);
  return (
    <View style={styles.row}>
      <View style={styles.pair}>
        <Press
          aria-pressed={isPlayed}
          onPress={() => library.play(name)}
          style={[styles.button, isPlayed && styles.on]}
        >
          <Text as="strong" style={isPlayed && onFill}>
            {t(name)}
          </Text>
        </Press>
        <Icon name="ph:link" size={18} />
        <Press aria-expanded={isOpen} onPress={() => library.choose(name)} style={styles.button}>
          <Text as="strong">{labelSummary(labels)}</Text>
        </Press>
      </View>
      {isOpen ? (
        <HorizontalScroller contentContainerStyle={styles.labels}>
          {SENTIMENT_LABELS.map((label) => (
            <FilterPill key={label} on={chosen.includes(label)} onPress={() => library.toggleLabel(name, label)}>
              {t(label)}
            </FilterPill>
          ))}
        </HorizontalScroller>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { gap: space.s },
  pair: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  button: {
    flex: 1,
    minHeight: 44,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: space.m,
    paddingVertical: space.s,
    borderRadius: radius.m,
    backgroundColor: colour.field,
  },
  on: { backgroundColor: colour.primary },
  labels: { gap: space.s, paddingVertical: space.xs },
});
