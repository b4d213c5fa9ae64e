/*
 * Lays out the hub: search field, active tags, the grid with its pager, and the filter, detail and
 * download overlays. Nearly all state lives in the store of the HubList, which this component
 * reads and changes through the hub's methods. A pressed tile becomes the selected character,
 * which opens the panel; its download button calls back to the screen, and the download dialog
 * appears as soon as the store holds a download.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { useStore } from 'zustand';
import { fadeEdges, space } from '../../../design/theme.ts';
import { FilterPill } from '../../components/controls/FilterPill.tsx';
import { OptionsButton } from '../../components/controls/OptionsButton.tsx';
import { SearchField } from '../../components/controls/SearchField.tsx';
import { EmptyState } from '../../components/layout/EmptyState.tsx';
import { HorizontalScroller } from '../../components/layout/HorizontalScroller.tsx';
import { useIsNarrow } from '../../components/layout/useIsNarrow.ts';
import { Spinner } from '../../components/pictures/Spinner.tsx';
import { t } from '../../i18n/translation.ts';
import type { HubCharacter } from '../../services/hub/HubCharacter.ts';
import type { HubList } from '../../services/hub/HubList.ts';
import { FilterAndSortModal } from './FilterAndSortModal.tsx';
import { HubCharacterPanel } from './HubCharacterPanel.tsx';
import { HubDownloadDialog } from './HubDownloadDialog.tsx';
import { HubPager } from './HubPager.tsx';
import { HubTile } from './HubTile.tsx';

/** Width including the space between two tiles. */
const TILE_WIDTH = 175;

interface Props {
  hub: HubList;
  /**
   * The caller runs the download, since it also decides what happens afterwards.
   */
  onDownload: (character: HubCharacter) => void;
}

export function PersonalitiesHubComponent({ hub, onDownload }: Props) {
  // Subscribes to the whole state, so a change to any part of it renders this component again.
  const { terms, tags, characters, isLoading, selected, colours, download, page, pages, user } = useStore(hub.state);
  // Only the visibility of the filter modal is local; the chosen filters themselves are in the
  // hub.
  const [isFiltering, setFiltering] = useState(false);
  // A window 800 wide gives floor(800 / 175) = 4 columns. One 340 wide gives 1, which is raised to
  // 2 unless the layout counts as narrow.
  const columns = Math.max(useIsNarrow() ? 1 : 2, Math.floor(useWindowDimensions().width / TILE_WIDTH));
  const openTagModal = () => {
    // The modal opens at once and does not wait for the tags to be fetched.
    setFiltering(true);
    void hub.fetchTags();
  };
  // Loading is checked before the number of characters, otherwise "No characters found." would
  // appear while a request is still running. The pager stays outside that choice, so it keeps its
  // place and is merely disabled during loading. The panel's colour is looked up by picture
  // address and may be missing.
  return (
    <>
      <View style={styles.search}>
        <View style={styles.grow}>
          <SearchField
            value={terms}
            onChangeText={(text) => hub.changeSearch({ terms: text })}
            placeholder={t('Search characters...')}
          />
        </View>
        <OptionsButton label="Sort & Filter" isOn={tags.length > 0} onPress={openTagModal} />
      </View>
      {tags.length ? (
        <HorizontalScroller contentContainerStyle={styles.tags}>
          {tags.map((tag) => (
            <FilterPill key={tag} on icon="ph:x-bold" onPress={() => hub.toggleTag(tag)}>
              {tag}
            </FilterPill>
          ))}
        </HorizontalScroller>
      ) : null}
      <View style={styles.grow}>
        {isLoading ? (
          <Spinner />
        ) : characters.length ? (
          <ScrollView style={styles.scroller} contentContainerStyle={styles.grid}>
            {characters.map((character) => (
              <HubTile
                key={character.id}
                character={character}
                columns={columns}
                onPress={(pressed) => hub.select(pressed)}
              />
            ))}
          </ScrollView>
        ) : (
          <EmptyState icon="ph:users-three">{t('No characters found.')}</EmptyState>
        )}
        <HubPager page={page} pages={pages} disabled={isLoading} onChange={(next) => hub.handlePageChange(next)} />
      </View>
      <FilterAndSortModal hub={hub} visible={isFiltering} onClose={() => setFiltering(false)} />
      {selected ? (
        <HubCharacterPanel
          character={selected}
          user={user}
          colour={colours[selected.imageUrl]}
          onDownload={() => onDownload(selected)}
          onClose={() => hub.select(null)}
        />
      ) : null}
      {download ? <HubDownloadDialog {...download} onClose={() => hub.closeDownload()} /> : null}
    </>
  );
}

/**
 * The gap of the grid has to equal the space.m that HubTile subtracts for its width. With a larger
 * gap the last tile of a row would no longer fit and would wrap.
 */
const styles = StyleSheet.create({
  search: { flexDirection: 'row', alignItems: 'center', gap: space.s, marginHorizontal: space.xl, marginTop: space.s },
  grow: { flex: 1 },
  tags: { gap: space.s, paddingTop: space.m, paddingHorizontal: space.xl },
  scroller: fadeEdges(12),
  grid: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: space.m,
    paddingTop: space.m,
    paddingHorizontal: space.xl,
    // Space for the pager, so that it never covers the last row.
    paddingBottom: 100,
  },
});
