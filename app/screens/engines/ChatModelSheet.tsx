/*
 * Shows the user's models as cards in a sheet, filtered by tags that are taken from the models
 * themselves. The entries are derived from the settings store on each render, so selecting,
 * deleting or editing a model elsewhere updates the list by itself. The chosen tags are the one
 * piece of local state. Selecting a model stores it and closes the sheet, while adding and editing
 * are handed to the caller.
 */
import { useState } from 'react';
import { useStore } from 'zustand';
import { EmptyState } from '../../components/layout/EmptyState.tsx';
import { t } from '../../i18n/translation.ts';
import type { EndpointKind, EngineSettings } from '../../services/engines/EngineSettings.ts';
import { exportLocalModel } from '../../services/engines/modelActions.ts';
import {
  deleteModel,
  extractTags,
  isCurrent,
  listEntries,
  type ModelSheetEntry,
  selectModel,
} from '../../services/engines/modelEntries.ts';
import { toggled } from '../../services/utils/values.ts';
import { CardAction, ChoiceCard } from './ChoiceCard.tsx';
import { ChoiceSheet } from './ChoiceSection.tsx';
import { EngineIcon } from './EngineIcon.tsx';
import { entryTexts } from './modelTexts.ts';
import { Pills } from './Pills.tsx';

interface Props {
  settings: EngineSettings;
  visible: boolean;
  onClose: () => void;
  onAdd: () => void;
  /**
   * Needs the kind along with the index. The card keys also join the two, so the same index may
   * occur in different kinds.
   */
  onEdit: (kind: EndpointKind, index: number) => void;
}

/** Lists the user's models, to select one. */
export function ChatModelSheet({ settings, visible, onClose, onAdd, onEdit }: Props) {
  const state = useStore(settings.state);
  // May hold tags that no longer exist, so rendering uses `wanted` instead. A press also toggles
  // on `wanted`, which drops the stale tags from the state.
  const [chosenTags, setChosenTags] = useState<string[]>([]);
  // Tags are worked out once per entry here, then used for the pills, the filter and the cards.
  const models = listEntries(state).map((entry) => ({ entry, tags: extractTags(entry) }));
  // The set removes repeats and the sort keeps the pills in a steady order: tags vision, 7b and 7b
  // give 7b, vision.
  const allTags = [...new Set(models.flatMap(({ tags }) => tags))].sort();
  // The last model with a chosen tag may have been deleted.
  const wanted = chosenTags.filter((tag) => allTags.includes(tag));
  // The sheet closes after a selection, unlike after a deletion or an export, which leave it open.
  const choose = (entry: ModelSheetEntry) => {
    selectModel(settings, entry);
    onClose();
  };
  // A model must have all wanted tags, not just one of them. With none wanted, `every` is true for
  // an empty array and the full list shows. The empty notice looks at the unfiltered models, so it
  // means that there are none, not that the filter hides them.
  return (
    <ChoiceSheet title={t('Select Model')} snapPoints={[0.75, 0.95]} visible={visible} onClose={onClose}>
      <Pills
        label={t('Filter')}
        options={allTags}
        chosen={wanted}
        onPress={(tag) => setChosenTags(toggled(wanted, tag))}
      />
      {models.length ? null : (
        <EmptyState icon="ph:cpu" action={{ label: t('Add Custom Model'), onPress: onAdd }}>
          {t('No models yet')}
        </EmptyState>
      )}
      {models
        .filter(({ tags }) => wanted.every((tag) => tags.includes(tag)))
        .map(({ entry, tags }) => (
          <ModelCard
            key={`${entry.kind} ${entry.index}`}
            entry={entry}
            tags={tags}
            chosen={isCurrent(state.current, entry)}
            onPress={() => choose(entry)}
            onEdit={() => entry.kind !== 'local' && onEdit(entry.kind, entry.index)}
            onExport={() => entry.kind === 'local' && exportLocalModel(settings, entry.data.path)}
            onDelete={() => deleteModel(settings, entry)}
          />
        ))}
    </ChoiceSheet>
  );
}

interface CardProps {
  entry: ModelSheetEntry;
  tags: string[];
  chosen: boolean;
  onPress: () => void;
  onEdit: () => void;
  onExport: () => void;
  onDelete: () => void;
}

/**
 * Local models can be exported and endpoints edited; the matching checks in the handlers above
 * also narrow the entry's type. The chosen model has no delete button, so another one must be
 * selected before it can be removed here.
 */
function ModelCard({ entry, tags, chosen, onPress, onEdit, onExport, onDelete }: CardProps) {
  // Taken out together, so that a check of `kind` also tells TypeScript which `data` it has.
  const { kind, data } = entry;
  // The texts are spread first, so the props written after them win if both set the same one.
  return (
    <ChoiceCard
      {...entryTexts(entry)}
      picture={<EngineIcon engine={kind} path={kind === 'local' ? data.name : undefined} />}
      tags={tags.map((tag) => tag.toUpperCase())}
      chosen={chosen}
      onPress={onPress}
    >
      {kind === 'local' ? (
        <CardAction icon="ph:export" onPress={onExport}>
          {t('Export')}
        </CardAction>
      ) : (
        <CardAction icon="ph:pencil-simple" onPress={onEdit}>
          {t('Edit')}
        </CardAction>
      )}
      {chosen ? null : (
        <CardAction icon="ph:trash" danger onPress={onDelete}>
          {t('Delete')}
        </CardAction>
      )}
    </ChoiceCard>
  );
}
