import { useEffect, useMemo, useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { useStore } from 'zustand';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import type { SDModel } from '../../models/SDModels.ts';
import { ModelPicker } from '../../services/imagegen/studio/ModelPicker.ts';
import { filterModels } from '../../services/imagegen/studio/modelFilters.ts';
import { FilterPill } from '../controls/FilterPill.tsx';
import { SearchField } from '../controls/SearchField.tsx';
import { ShowMoreButton } from '../controls/ShowMoreButton.tsx';
import { EmptyState } from '../layout/EmptyState.tsx';
import { useIsNarrow } from '../layout/useIsNarrow.ts';
import { BottomSheet } from '../overlays/BottomSheet.tsx';
import { Spinner } from '../pictures/Spinner.tsx';
import { ModelCard } from './ModelCard.tsx';

interface Props {
  visible?: boolean;
  selectedModelId?: string | null;
  /** The caller closes the sheet. */
  onSelectModel: (model: SDModel) => void;
  onClose: () => void;
  /** Edits one of the user's own models. */
  onEdit?: (model: SDModel) => void;
  /** Adds an option for no image model. Without it, another model takes the place of the selected one when that is deleted. */
  onSelectNone?: () => void;
}

const STOPS = [0.75, 0.95] as const;
const KINDS = ['Downloaded', 'CPU', 'NPU', 'Cloud'];

/** Selects an image model. */
export function SDModelSelectionBottomSheet({ visible = true, onClose, ...rest }: Props) {
  return (
    <BottomSheet title={t('Select Model')} snapPoints={STOPS} visible={visible} onClose={onClose}>
      <Content {...rest} />
    </BottomSheet>
  );
}

function Content({ selectedModelId, onSelectModel, onEdit, onSelectNone }: Omit<Props, 'visible' | 'onClose'>) {
  const [picker] = useState(() => new ModelPicker());
  const state = useStore(picker.state);
  const card = useCardWidth();
  useEffect(() => void picker.load(), [picker]);
  const shown = state.models && filterModels(state.models, state);
  const remove = async (model: SDModel) => {
    const next = await picker.delete(model);
    if (!next || model.id !== selectedModelId) return;
    if (onSelectNone) onSelectNone();
    else onSelectModel(next);
  };
  return (
    <View style={styles.parts}>
      <SearchField
        value={state.search}
        onChangeText={(text) => picker.search(text)}
        placeholder={t('Search SD Models')}
      />
      <Filters picker={picker} />
      {onSelectNone ? (
        <Press onPress={onSelectNone} style={styles.none}>
          <View style={styles.eye}>
            <Icon name="ph:eye-slash" color={colour.secondaryText} />
          </View>
          <View style={styles.words}>
            <Text as="label">{t('No Image Generation')}</Text>
            <Text as="note">{t('Do not enable image generation')}</Text>
          </View>
        </Press>
      ) : null}
      {shown === null ? <Spinner /> : null}
      {shown?.length === 0 ? <EmptyState icon="ph:image">{t('No model fits these filters.')}</EmptyState> : null}
      <View style={styles.grid}>
        {shown?.map((model) => (
          <ModelCard
            key={model.id}
            model={model}
            width={card}
            isChosen={model.id === selectedModelId}
            onPress={() => onSelectModel(model)}
            onDelete={() => void remove(model)}
            onEdit={onEdit && (() => onEdit(model))}
          />
        ))}
      </View>
    </View>
  );
}

function Filters({ picker }: { picker: ModelPicker }) {
  const { models, kinds, tags } = useStore(picker.state);
  const [hasTags, setTags] = useState(false);
  const known = useMemo(() => [...new Set(models?.flatMap((model) => model.tags))], [models]);
  return (
    <View style={styles.filters}>
      {KINDS.map((label) => {
        const kind = label.toLowerCase();
        return (
          <FilterPill key={kind} on={kinds.includes(kind)} onPress={() => picker.toggleKind(kind)}>
            {t(label)}
          </FilterPill>
        );
      })}
      {hasTags ? (
        known.map((tag) => (
          <FilterPill key={tag} on={tags.includes(tag)} onPress={() => picker.toggleTag(tag)}>
            {t(tag)}
          </FilterPill>
        ))
      ) : (
        <ShowMoreButton isOpen={false} onPress={() => setTags(true)}>
          {t('+ more filters')}
        </ShowMoreButton>
      )}
    </View>
  );
}

const EDGES = 40;
const GAP = 12;

/** Two cards in a row on a phone, one at a zoom of 200 %, and more on larger screens. */
function useCardWidth(): number {
  const { width } = useWindowDimensions();
  return Math.min(useIsNarrow() ? width - EDGES : (width - EDGES - GAP) / 2, 188);
}

const styles = StyleSheet.create({
  parts: { gap: space.l },
  filters: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: space.s },
  none: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  eye: {
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.m,
    backgroundColor: colour.raised,
  },
  words: { flex: 1 },
  // Aligns the cards with the other content.
  grid: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', gap: GAP },
});
