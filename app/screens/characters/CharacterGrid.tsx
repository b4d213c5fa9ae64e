/*
 * Shows one page of a character list as a grid that adapts to the window width. The list object
 * owns the entries, the page and the filters, and the grid reads them from its store. Drag results
 * and page changes go back to the list, while selecting, opening a folder and adding are left to
 * the parent. Notices tell the user when filters or hidden characters make the grid incomplete.
 */
import { useCallback, useRef } from 'react';
import { type ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { useStore } from 'zustand';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { colour, onPicture, space } from '../../../design/theme.ts';
import { Pagination } from '../../components/controls/Pagination.tsx';
import type { CharacterListLayout } from '../../components/GlobalState.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { DragGrid } from '../../components/layout/DragGrid.tsx';
import { EmptyState } from '../../components/layout/EmptyState.tsx';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import { t } from '../../i18n/translation.ts';
import type { Character } from '../../models/characters/Character.ts';
import { hasFilters } from '../../services/characters/list/CharacterFilters.ts';
import type { CharacterList } from '../../services/characters/list/CharacterList.ts';
import type { CharFolder } from '../../services/characters/list/characterOrder.ts';
import { CharacterSelectionScreenLayout } from '../../services/settings/UserPreferences.ts';
import { CreateCard } from './CreateCard.tsx';
import { EmptyTile, GridTile, TILE_MARGIN } from './GridTile.tsx';

/**
 * The tiles bring their own margin, so the padding of the page is smaller by that amount. Both
 * together put the outer cards space.xl from the edge.
 */
const EDGE = space.xl - TILE_MARGIN;
/** Height of a card divided by its width. */
const ASPECT = 1.4;

interface Props {
  list: CharacterList;
  layout: CharacterListLayout;
  onSelect: (character: Character) => void;
  onOpenFolder: (folder: CharFolder) => void;
  onAdd: () => void;
}

/** A page of characters and folders, which the user can arrange by dragging. */
export function CharacterGrid({ list, layout, onSelect, onOpenFolder, onAdd }: Props) {
  const { width } = useWindowDimensions();
  const { entries, page, totalPages, filters, hidesNsfw, user } = useStore(list.state);
  const scroller = useRef<ScrollView>(null);
  const small = layout.layout === CharacterSelectionScreenLayout.SMALL_GRID;
  // A width of 400 and an imgWidth of 120 give 400 / 130, so 3 columns. A window narrower than one
  // card would give 0, which the maximum raises to 1 to avoid a division by zero below.
  const columns = Math.max(1, Math.floor(width / (layout.imgWidth + 10)));
  // Divides the width inside the padding among the columns, then takes off the margins of the
  // tile. If EDGE is 12 and TILE_MARGIN 4, 3 columns in 400 give 376 / 3 - 8, about 117.3. The row
  // is then 164 + 8 = 172 high.
  const cardWidth = (width - 2 * EDGE) / columns - 2 * TILE_MARGIN;

  // Entries with a single character have the folder type too, but act as that character. The cast
  // relies on an entry having at least one.
  const press = useCallback(
    (entry: CharFolder) =>
      entry.characters.length > 1 ? onOpenFolder(entry) : onSelect(entry.characters[0] as Character),
    [onOpenFolder, onSelect],
  );
  // Pagination sits below the grid, so the view scrolls up to show the new page from its start.
  const goToPage = (to: number) => {
    scroller.current?.scrollTo({ y: 0, animated: true });
    list.goToPage(to);
  };
  // Key and name follow the same rule as a press: the path for an entry with several characters,
  // otherwise the id or name of its only one.
  return (
    <Body ref={scroller} gap={space.s} contentContainerStyle={styles.content}>
      {hasFilters(filters) ? (
        <Notice icon="ph:funnel-simple" text="You have filters applied. Not all characters are showing." />
      ) : null}
      <DragGrid
        items={entries}
        columns={columns}
        rowHeight={Math.round(cardWidth * ASPECT) + 2 * TILE_MARGIN}
        keyOf={({ path, characters }) => (characters.length > 1 ? path : (characters[0]?.id ?? ''))}
        render={(entry, part) => <GridTile entry={entry} user={user} small={small} part={part} onPress={press} />}
        nameOf={({ path, characters }) => (characters.length > 1 ? path : (characters[0]?.charCard.data.name ?? ''))}
        emptyPlace={<EmptyTile />}
        onRelease={(ordered, dragged, onto) => list.onGridDragRelease(ordered, dragged, onto)}
      />
      {entries.length ? null : <EmptyState icon="ph:users-three">{t('No characters found')}</EmptyState>}
      {hidesNsfw ? (
        <Notice icon="ph:eye-slash" text="You are hiding all NSFW characters. Not all characters are showing." />
      ) : null}
      {totalPages > 1 ? <Pagination page={page} totalPages={totalPages} goToPage={goToPage} /> : null}
      <View style={styles.add}>
        <CreateCard onPress={onAdd} />
      </View>
    </Body>
  );
}

/**
 * Takes the English text and leaves the translation to LocalisedText, so callers must not pass it
 * through t first.
 */
const Notice = ({ icon, text }: { icon: IconName; text: string }) => (
  <View style={styles.notice}>
    <Icon name={icon} size={16} color={colour.primary} />
    <LocalisedText as="note" style={[onPicture, styles.words]}>
      {text}
    </LocalisedText>
  </View>
);

/**
 * Notices and the add button are not tiles, so they get TILE_MARGIN here to line up with the
 * cards.
 */
const styles = StyleSheet.create({
  content: { paddingTop: space.m, paddingHorizontal: EDGE },
  notice: { flexDirection: 'row', alignItems: 'center', gap: space.s, paddingHorizontal: TILE_MARGIN },
  words: { flex: 1 },
  add: { marginHorizontal: TILE_MARGIN },
});
