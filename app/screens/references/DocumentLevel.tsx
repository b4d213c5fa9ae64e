/*
 * Draws the chunks of one document level as a row of cards of equal width that can be scrolled
 * sideways or dragged with the mouse. Which card is expanded is kept in the ViewedDocument, not
 * here, and each card subscribes to that for itself. A press calls toggle, the store changes, and
 * the cards concerned redraw without the list. Card width and spacing are fixed up front because
 * the list computes positions from them instead of measuring.
 */
import { useCallback, useEffect, useRef } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space, textScale } from '../../../design/theme.ts';
import { dragWithMouse } from '../../components/layout/mouseDrag.web.ts';
import { t } from '../../i18n/translation.ts';
import type { ReferenceChunk } from '../../services/database/DBReferenceService.ts';
import type { ViewedDocument } from '../../services/references/library/ViewedDocument.ts';
import { showWhole } from './showWhole.web.ts';

interface Props {
  /**
   * Shared by the cards of this list: they read expandedId from it and report presses to it.
   */
  viewed: ViewedDocument;
  /** 1 is the text itself. */
  level: number;
  /**
   * Drawn in the order given. Ids must be unique within the array, since they serve as list keys.
   */
  chunks: readonly ReferenceChunk[];
}

/** A horizontal list of one level's chunks. There may be thousands, so only the visible ones are drawn. */
export function DocumentLevel({ viewed, level, chunks }: Props) {
  const list = useRef<FlatList<ReferenceChunk>>(null);
  // Runs once after mounting, when the ref is already filled. The return value goes to React as
  // the cleanup for unmounting.
  useEffect(() => dragWithMouse(list.current?.getScrollableNode()), []);
  // Stays the same function while the document does, so a redraw of this component does not make
  // the list draw its cards afresh.
  const draw = useCallback(({ item }: { item: ReferenceChunk }) => <Chunk viewed={viewed} chunk={item} />, [viewed]);
  return (
    <View style={styles.level}>
      <View style={styles.head}>
        <Text as="label" role="heading" aria-level={3} style={styles.title}>
          {`${t('Level ')}${level} ${level === 1 ? t('(Original)') : ''}`}
        </Text>
        <Text as="small">{`${chunks.length}${t(chunks.length === 1 ? ' chunk' : ' chunks')}`}</Text>
      </View>
      <FlatList
        ref={list}
        horizontal
        data={chunks}
        keyExtractor={({ id }) => String(id)}
        renderItem={draw}
        getItemLayout={(_, index) => ({ index, length: STEP, offset: index * STEP })}
        showsHorizontalScrollIndicator={false}
        style={styles.list}
        contentContainerStyle={styles.cards}
      />
    </View>
  );
}

/** Only one chunk is expanded at a time. */
function Chunk({ viewed, chunk }: { viewed: ViewedDocument; chunk: ReferenceChunk }) {
  // Selecting a boolean instead of the id limits redraws: when the expansion moves from chunk 7 to
  // chunk 12, these two change their value and the others stay untouched. As the ref below turns
  // from null to showWhole, React hands it the view of the card that has just opened.
  const isOpen = useStore(viewed.state, ({ expandedId }) => expandedId === chunk.id);
  return (
    <View ref={isOpen ? showWhole : null}>
      <Press
        aria-expanded={isOpen}
        onPress={() => viewed.toggle(chunk)}
        style={[styles.card, chunk.embeddingsCreated && styles.embedded]}
      >
        <Text as="note" numberOfLines={isOpen ? undefined : 3} style={styles.text}>
          {chunk.content}
        </Text>
        <View style={styles.foot}>
          <Text as="small" style={styles.more}>
            {t(isOpen ? '↑ Collapse' : '↓ Expand')}
          </Text>
          {chunk.embeddingsCreated ? (
            <View role="img" aria-label={t('Text embeddings created')} style={styles.mark}>
              <Text as="small" style={styles.letter}>
                A
              </Text>
            </View>
          ) : null}
        </View>
      </Press>
    </View>
  );
}

/**
 * Grows with the text size up to a factor of 1.3: a scale of 1 gives 250, 1.3 gives 325, and 2
 * still gives 325, so that a card does not become too wide.
 */
const WIDTH = 250 * Math.min(textScale, 1.3);
/**
 * Distance from the start of one card to the start of the next. At a text scale of 1 it is 260,
 * which makes getItemLayout report an offset of 780 for index 3.
 */
const STEP = WIDTH + 10;

/**
 * A card's width and right margin must add up to STEP, or the computed offsets drift from the
 * drawn cards. The transparent border reserves its pixel, so turning it green for finished
 * embeddings does not shift the text.
 */
const styles = StyleSheet.create({
  level: { gap: space.m },
  head: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  title: { flex: 1 },
  list: { marginHorizontal: -space.xl, userSelect: 'none' },
  cards: { alignItems: 'flex-start', paddingHorizontal: space.xl },
  card: {
    width: WIDTH,
    marginRight: STEP - WIDTH,
    gap: space.s,
    padding: space.m + 2,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: 'transparent',
    backgroundColor: colour.raised,
  },
  embedded: { borderColor: colour.goodLine },
  text: { color: colour.text },
  foot: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', minHeight: 20 },
  more: { color: colour.primary },
  mark: { width: 18, height: 18, alignItems: 'center', borderRadius: 4, backgroundColor: colour.good },
  letter: { fontWeight: '800', color: colour.background },
});
