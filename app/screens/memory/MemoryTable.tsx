/*
 * Shows one page of a character's memories with buttons to edit or delete each of them. Memories
 * and page numbers come from the browser's store, and edits, deletions and page changes are calls
 * on the same browser, so the table has no state of its own and changes when the store does.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, space } from '../../../design/theme.ts';
import { Pagination } from '../../components/controls/Pagination.tsx';
import { EmptyState } from '../../components/layout/EmptyState.tsx';
import { Group } from '../../components/layout/Group.tsx';
import { t } from '../../i18n/translation.ts';
import type { Memory } from '../../services/database/DBMemoryService.ts';
import type { MemoryBrowser } from '../../services/memory/browser/MemoryBrowser.ts';
import { humaniseDate } from '../../services/utils/dates.ts';
import { truncate } from '../../services/utils/text.ts';

/**
 * The limit applies to the displayed text only: editing and deleting get the whole memory object.
 */
const MAXIMUM_LENGTH = 200;

/** A character's memories, newest first. */
export function MemoryTable({ browser }: { browser: MemoryBrowser }) {
  const { memories, page, pageCount } = useStore(browser.state);
  // Missing memories and an empty list differ: the first renders nothing, the second tells the
  // user that there are no memories yet.
  if (!memories) return null;
  if (!memories.length)
    return <EmptyState icon="ph:brain">{t('No memories yet. They come with your chats.')}</EmptyState>;
  return (
    <View style={styles.table}>
      <Group>
        {memories.map((memory) => (
          <MemoryRow key={memory.id} browser={browser} memory={memory} />
        ))}
      </Group>
      {pageCount > 1 ? (
        <Pagination page={page} totalPages={pageCount} goToPage={(index) => void browser.goToPage(index)} />
      ) : null}
    </View>
  );
}

/**
 * The text falls back with `||`, so an empty summary counts as missing too: summary '' with raw
 * text 'Hi' shows 'Hi'. If both are missing, the row has an empty text.
 */
function MemoryRow({ browser, memory }: { browser: MemoryBrowser; memory: Memory }) {
  return (
    <View>
      <View style={styles.line}>
        <Text as="small" style={styles.date}>
          {humaniseDate(memory.maxTimestamp)}
        </Text>
        <IconButton
          icon="ph:pencil-simple"
          label={t('Edit Cluster')}
          size={18}
          color={colour.muted}
          onPress={() => browser.editCluster(memory)}
          style={styles.button}
        />
        <IconButton
          icon="ph:trash"
          label={t('Delete Cluster')}
          size={18}
          color={colour.muted}
          onPress={() => void browser.deleteCluster(memory)}
          style={styles.button}
        />
      </View>
      <Text as="strong" style={styles.text}>
        {truncate(memory.summary || memory.rawText || '', MAXIMUM_LENGTH)}
      </Text>
    </View>
  );
}

/**
 * The date takes all free width and so pushes both buttons to the end of the line.
 */
const styles = StyleSheet.create({
  table: { gap: space.m },
  line: { flexDirection: 'row', alignItems: 'center' },
  date: { flex: 1 },
  // Aligns the icons with the text's edge.
  button: { width: 36, height: 36, left: 9 },
  text: { fontWeight: '400', paddingBottom: space.s },
});
