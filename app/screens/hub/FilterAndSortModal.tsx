import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, shade, space } from '../../../design/theme.ts';
import { FilterPill } from '../../components/controls/FilterPill.tsx';
import { SearchField } from '../../components/controls/SearchField.tsx';
import { EmptyState } from '../../components/layout/EmptyState.tsx';
import { BottomSheet } from '../../components/overlays/BottomSheet.tsx';
import { Spinner } from '../../components/pictures/Spinner.tsx';
import { t } from '../../i18n/translation.ts';
import type { HubList } from '../../services/hub/HubList.ts';
import type { HubSort } from '../../services/hub/hubRequests.ts';
import { matchesSearch } from '../../services/utils/text.ts';

const SORTS: HubSort[] = ['new', 'popular'];
const MAX_TAGS = 100;

interface Props {
  hub: HubList;
  visible: boolean;
  onClose: () => void;
}

/** Changes apply immediately to the list behind it. */
export function FilterAndSortModal({ hub, visible, onClose }: Props) {
  const { sort, tags, allTags, areTagsLoading } = useStore(hub.state);
  const [search, setSearch] = useState('');
  const shown = allTags.filter((tag) => matchesSearch(search, tag)).slice(0, MAX_TAGS);
  return (
    <BottomSheet title={t('Sort & Filter')} visible={visible} onClose={onClose} snapPoints={[0.8]} scrolls={false}>
      <View style={styles.top}>
        <View style={styles.sorts}>
          {SORTS.map((one) => (
            <FilterPill key={one} on={one === sort} onPress={() => hub.changeSearch({ sort: one })}>
              {one}
            </FilterPill>
          ))}
        </View>
        <SearchField value={search} onChangeText={setSearch} placeholder={t('Search tags...')} />
      </View>
      {areTagsLoading ? (
        <Spinner />
      ) : (
        <FlatList
          data={shown}
          extraData={tags}
          keyExtractor={(tag) => tag}
          keyboardShouldPersistTaps="handled"
          initialNumToRender={20}
          contentContainerStyle={styles.list}
          ListEmptyComponent={<EmptyState icon="ph:tag">{t('No tags found')}</EmptyState>}
          renderItem={({ item }) => (
            <TagRow tag={item} isOn={tags.includes(item)} onPress={() => hub.toggleTag(item)} />
          )}
        />
      )}
    </BottomSheet>
  );
}

const TagRow = ({ tag, isOn, onPress }: { tag: string; isOn: boolean; onPress: () => void }) => (
  <Press aria-pressed={isOn} onPress={onPress} style={[styles.row, isOn && styles.on]}>
    <Text numberOfLines={1} style={[styles.tag, isOn && styles.chosen]}>
      {tag}
    </Text>
    {isOn ? <Icon name="ph:check-bold" size={18} color={colour.primary} /> : null}
  </Press>
);

const styles = StyleSheet.create({
  top: { gap: space.m, paddingHorizontal: space.xl, paddingBottom: space.s },
  sorts: { flexDirection: 'row', gap: space.s },
  list: { paddingHorizontal: space.s, paddingBottom: space.xxl },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 48,
    paddingHorizontal: space.m,
    borderRadius: radius.m,
  },
  on: { backgroundColor: shade(0.25) },
  tag: { flex: 1 },
  chosen: { fontWeight: '700', color: colour.primary },
});
