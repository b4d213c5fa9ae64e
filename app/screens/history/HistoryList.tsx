import { memo, useEffect, useRef } from 'react';
import type { ScrollView } from 'react-native';
import { EmptyState } from '../../components/layout/EmptyState.tsx';
import { Spinner } from '../../components/pictures/Spinner.tsx';
import { t } from '../../i18n/translation.ts';
import type { Character } from '../../models/characters/Character.ts';
import { type DrawerEntry, keyOf } from '../../services/history/DrawerEntry.ts';
import { EqualRows } from './EqualRows.tsx';
import { HistoryRow, ROW_HEIGHT } from './HistoryRow.tsx';

interface Props {
  entries: DrawerEntry[];
  characters: Character[];
  searched: string;
  loading: boolean;
  onOpen: (entry: DrawerEntry) => void;
  onDetails: (entry: DrawerEntry) => void;
  onDelete: (entry: DrawerEntry) => void;
  onEndNear: () => void;
}

const NOBODY: Character[] = [];

/** All chats, the newest first. A new search starts at the top. */
export const HistoryList = memo(function HistoryList(props: Props) {
  const { entries, characters, searched, loading, onOpen, onDetails, onDelete, onEndNear } = props;
  const scroller = useRef<ScrollView>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it scrolls when the search has changed.
  useEffect(() => scroller.current?.scrollTo({ y: 0, animated: false }), [searched]);
  return (
    <EqualRows
      scroller={scroller}
      rowHeight={ROW_HEIGHT}
      items={entries}
      renderRow={(entry) => (
        <HistoryRow
          key={keyOf(entry)}
          entry={entry}
          characters={entry.roleplay ? characters : NOBODY}
          onOpen={onOpen}
          onDetails={onDetails}
          onDelete={onDelete}
        />
      )}
      onEndNear={onEndNear}
      foot={loading ? <Spinner size={20} /> : entries.length ? null : <Nothing isSearch={searched.trim() !== ''} />}
    />
  );
});

function Nothing({ isSearch }: { isSearch: boolean }) {
  if (isSearch)
    return <EmptyState icon="ph:magnifying-glass">{t('No chat has this in its name or newest message.')}</EmptyState>;
  return (
    <EmptyState icon="ph:chats-circle">
      {t('You have no chat history yet. Select a character above and start chatting!')}
    </EmptyState>
  );
}
