import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { space } from '../../../design/theme.ts';
import { OptionsButton } from '../../components/controls/OptionsButton.tsx';
import { SearchField } from '../../components/controls/SearchField.tsx';
import { t } from '../../i18n/translation.ts';
import { hasFilters } from '../../services/characters/list/CharacterFilters.ts';
import type { CharacterList } from '../../services/characters/list/CharacterList.ts';
import { SortAndFilter } from './SortAndFilter.tsx';

/** The search field, and the button that opens sorting and filters. */
export function CharacterSelectionSearch({ list }: { list: CharacterList }) {
  const { search, filters, uniqueTags } = useStore(list.state);
  const [isOpen, setOpen] = useState(false);
  const open = () => {
    if (search) list.searchCharacter('');
    setOpen(true);
  };
  return (
    <View style={styles.bar}>
      <View style={styles.field}>
        <SearchField value={search} onChangeText={(text) => list.searchCharacter(text)} placeholder={t('Search')} />
      </View>
      <OptionsButton label={t('Sort and filter')} isOn={hasFilters(filters)} onPress={open} />
      <SortAndFilter
        visible={isOpen}
        filters={filters}
        tags={uniqueTags}
        onChange={(changed) => list.filter(changed)}
        onClose={() => setOpen(false)}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignItems: 'center', gap: space.s, marginHorizontal: space.xl, marginTop: space.m },
  field: { flex: 1 },
});
