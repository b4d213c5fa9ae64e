/*
 * Shows how far the processing of memories has come and lets the user start it by hand. The counts
 * and the running flag come from the ingestion store, the choice of model from the settings. The
 * button only calls browser.ingest(); new numbers arrive through the subscription to the store.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, space, textScale } from '../../../design/theme.ts';
import { Group } from '../../components/layout/Group.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { IdleHint } from '../../components/layout/IdleHint.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { t } from '../../i18n/translation.ts';
import type { MemoryBrowser } from '../../services/memory/browser/MemoryBrowser.ts';

const BY_HAND = 'You can run the ingestion process manually by tapping the button above.';
const NO_IMPRESSIONS = 'Characters need a model on this device to form an impression of you.';
const TAKES_LONG = 'Ingestion may take a very long time. Usually this is done throughout the day.';

/**
 * Width set aside for one digit, grown with the text scale so that large text still fits its
 * column.
 */
const DIGIT = 9 * textScale;

/**
 * Each row pairs a key of counts with its text, in the order shown. The const assertion keeps the
 * keys literal, so that the compiler can check counts[name].
 */
const COUNTERS = [
  ['withoutRawTextEmbeddings', 'memory shard(s) without raw text embeddings.'],
  ['withoutSummaries', 'memory shard(s) without summaries.'],
  ['withoutSummaryEmbeddings', 'memory shard(s) without summary embeddings.'],
  ['withoutKnowledgeGraphs', 'memory shard(s) without knowledge graphs.'],
  ['queued', 'memory shard(s) queued for summary.'],
] as const;

/** How many memories are processed, and a button to process the rest now. */
export function ConstructionSection({ browser }: { browser: MemoryBrowser }) {
  const { counts, isRunning } = useStore(browser.ingestion.state);
  const { llm } = useStore(browser.settings.state, ({ values }) => values);
  // Together with llm this decides on the note about impressions, which shows only if both are
  // falsy.
  const { hasLocalEngine } = useStore(browser.settings.available);
  // Aligns the texts behind the numbers.
  const digits = Math.max(...COUNTERS.map(([name]) => String(counts[name]).length));
  // The number column has room for the longest count plus one digit: if the longest is 130, digits
  // is 3 and the width (3 + 1) * 9 = 36 at a text scale of 1. The total stands outside the column
  // and has no effect on its width.
  return (
    <Section title={t('Knowledge Graph Construction')}>
      <Group>
        <View style={styles.notes}>
          <Hint>{t('Veyra turns her conversations into memories.')}</Hint>
          <IdleHint />
        </View>
        <View style={styles.counters}>
          <Text as="strong" style={styles.state}>
            {t('Memory state:')}
          </Text>
          {COUNTERS.map(([name, text]) => (
            <View key={name} style={styles.counter}>
              <Text as="strong" style={[styles.state, { minWidth: (digits + 1) * DIGIT }]}>
                {counts[name]}
              </Text>
              <Text as="note" style={[styles.state, styles.text]}>
                {t(text)}
              </Text>
            </View>
          ))}
        </View>
        <View style={styles.notes}>
          <Button icon="ph:brain" busy={isRunning} onPress={() => void browser.ingest()}>
            {t('Ingest now')}
          </Button>
          <Text as="small" style={styles.total}>{`${t('Total number of memories: ')}${counts.total}`}</Text>
          {llm || hasLocalEngine ? null : <Hint>{t(NO_IMPRESSIONS)}</Hint>}
          <Hint>{t(BY_HAND)}</Hint>
          <Hint tone="warning">{t(TAKES_LONG)}</Hint>
        </View>
      </Group>
    </Section>
  );
}

const styles = StyleSheet.create({
  notes: { gap: space.m, paddingVertical: 10 },
  counters: { gap: space.xs, paddingVertical: 10 },
  state: { color: colour.warning },
  counter: { flexDirection: 'row', gap: space.s },
  text: { flex: 1 },
  total: { textAlign: 'center' },
});
