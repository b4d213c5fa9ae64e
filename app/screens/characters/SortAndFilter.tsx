import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { colour, space } from '../../../design/theme.ts';
import { FilterPill } from '../../components/controls/FilterPill.tsx';
import { Panel } from '../../components/overlays/Panel.tsx';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import { t } from '../../i18n/translation.ts';
import {
  type CharacterFilters,
  type CharacterSort,
  getSortName,
  toggleFilterTags,
  toggleFilterTypes,
  toggleSort,
} from '../../services/characters/list/CharacterFilters.ts';

const SORTS: CharacterSort[] = ['user', 'name', 'id'];
const TYPES = ['Favourites', 'Assistant', 'Preset', 'User'];

interface Props {
  visible: boolean;
  filters: CharacterFilters;
  /** Tags of all characters. */
  tags: readonly string[];
  onChange: (filters: CharacterFilters) => void;
  onClose: () => void;
}

/** Changes apply immediately to the list behind it. */
export function SortAndFilter({ visible, filters, tags, onChange, onClose }: Props) {
  return (
    <Panel isPart title={t('Sort')} visible={visible} onClose={onClose}>
      <View style={styles.parts}>
        <View style={styles.pills}>
          {SORTS.map((sort) => (
            <FilterPill
              key={sort}
              on={sort === filters.sort}
              icon={filters.direction === 'asc' ? 'ph:arrow-up' : 'ph:arrow-down'}
              onPress={() => onChange(toggleSort(filters, sort))}
            >
              {t(getSortName(sort))}
            </FilterPill>
          ))}
        </View>
        <LocalisedText as="heading" role="heading" aria-level={2}>
          Filter
        </LocalisedText>
        <Part title={t('Types')}>
          {TYPES.map((type) => (
            <FilterPill
              key={type}
              on={filters.types.includes(type.toLowerCase())}
              onPress={() => onChange(toggleFilterTypes(filters, type))}
            >
              {t(type)}
            </FilterPill>
          ))}
        </Part>
        {tags.length ? (
          <Part title={t('Tags')}>
            {tags.map((tag) => (
              <FilterPill
                key={tag}
                on={filters.tags.includes(tag)}
                onPress={() => onChange(toggleFilterTags(filters, tag))}
              >
                {t(tag)}
              </FilterPill>
            ))}
          </Part>
        ) : null}
      </View>
    </Panel>
  );
}

const Part = ({ title, children }: { title: string; children: ReactNode }) => (
  <View style={styles.part} role="group" aria-label={title}>
    <LocalisedText as="note" role="heading" aria-level={3} style={styles.title}>
      {title}
    </LocalisedText>
    <View style={styles.pills}>{children}</View>
  </View>
);

const styles = StyleSheet.create({
  parts: { gap: space.l },
  part: { gap: space.s },
  title: { color: colour.muted },
  pills: { flexDirection: 'row', flexWrap: 'wrap', gap: space.s },
});
