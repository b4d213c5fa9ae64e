/*
 * Lists the models in the engine store as cards to select, edit, export or delete, with pills that
 * filter them by tag. Entries and tags are derived from the store on each render, so a change
 * there shows up without a reload. Only the chosen tags are kept here. Choosing a card selects the
 * model and closes the sheet, while editing is passed to the owner with the kind and index of the
 * entry.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { BottomSheet } from '../../components/overlays/BottomSheet.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { space } from '../../components/theme/theme.ts';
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
import { CardAction, ChoiceCard } from './ChoiceCard.tsx';
import { entryTexts } from './modelTexts.ts';
import { Pills } from './Pills.tsx';
import { Seal } from './Seal.tsx';

/**
 * Defined outside the component, so the sheet gets the same array on every render.
 */
const STOPS = [0.75, 0.95] as const;

interface Props {
  settings: EngineSettings;
  visible: boolean;
  onClose: () => void;
  /**
   * Takes only kinds of servers. The check for `'local'` before the call below also narrows the
   * type to fit.
   */
  onEdit: (kind: EndpointKind, index: number) => void;
}

/** Every model that the user has brought, to switch to. */
export function ModelSheet({ settings, visible, onClose, onEdit }: Props) {
  const { t } = useTranslation();
  const state = useStore(settings.state);
  const [chosenTags, setChosenTags] = useState<string[]>([]);
  // Tags are taken once per entry and then used for the pills, the filter and the card. The pills
  // are built from all models and not from the filtered ones, so a tag doesn't vanish while
  // another one is chosen.
  const models = listEntries(state).map((entry) => ({ entry, tags: extractTags(entry) }));
  // Adds the tag, or removes it if it is already chosen. A model must have every chosen tag to
  // stay in the list: with two tags chosen, a model that has just one of them is hidden. With none
  // chosen, `every` is true for all models and the whole list shows.
  const toggle = (tag: string) =>
    setChosenTags(chosenTags.includes(tag) ? chosenTags.filter((other) => other !== tag) : [...chosenTags, tag]);
  const choose = (entry: ModelSheetEntry) => {
    selectModel(settings, entry);
    onClose();
  };
  return (
    <BottomSheet title={t('Select Model')} snapPoints={STOPS} visible={visible} onClose={onClose}>
      <View style={styles.list}>
        <Pills
          label="Filter"
          options={[...new Set(models.flatMap(({ tags }) => tags))].sort()}
          chosen={chosenTags}
          onPress={toggle}
        />
        {models
          .filter(({ tags }) => chosenTags.every((tag) => tags.includes(tag)))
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
      </View>
    </BottomSheet>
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
 * Local models offer an export where the others offer editing. The model in use has no delete
 * action, so the user must switch to another one before deleting it. Tags are put in capitals only
 * for display; the filter compares them as they came.
 */
function ModelCard({ entry, tags, chosen, onPress, onEdit, onExport, onDelete }: CardProps) {
  const { t } = useTranslation();
  // Taking both from `entry` in one step lets a check of `kind` narrow `data` too, so `data.name`
  // can be read for local models.
  const { kind, data } = entry;
  return (
    <ChoiceCard
      {...entryTexts(entry, t)}
      picture={<Seal engine={kind} path={kind === 'local' ? data.name : undefined} />}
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

const styles = StyleSheet.create({ list: { gap: space.m } });
