/*
 * Edits the name and attachments of a saved engine and, for an existing one, the address and API
 * key it uses. The draft starts with three labels only, and a server enters it when the user
 * chooses one. On saving, that choice is looked up again among the current servers, and its fields
 * are sent only if it is still there.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Text } from '../../../design/Text.tsx';
import { space } from '../../../design/theme.ts';
import { Choices } from '../../components/controls/Choices.tsx';
import { Field } from '../../components/controls/Field.tsx';
import { SelectCharacters } from '../../components/controls/SelectCharacters.tsx';
import { t } from '../../i18n/translation.ts';
import type { EngineSettings } from '../../services/engines/EngineSettings.ts';
import {
  deleteInferenceEngine,
  type EditedEngine,
  listServers,
  saveInferenceEngine,
} from '../../services/engines/savedEngines.ts';
import { EditorDialog } from './EditorDialog.tsx';
import { useDraft } from './useDraft.ts';

/**
 * Has no `modelPath` or `apiKey`, which stay undefined until a server is chosen. `attachedCharId`
 * holds several ids joined by commas: 'a,b' becomes ['a', 'b'] for the character list, where
 * `filter(Boolean)` drops empty pieces.
 */
const EMPTY: EditedEngine = { title: '', attachedCharId: null, samplerPresetId: null };
/**
 * Stands for a `samplerPresetId` of null among the choices, and is turned back into null before it
 * reaches the draft.
 */
const GLOBAL = 'global';
/**
 * Must not read as a number, as the other values in that group are positions such as '0' and '1'.
 */
const AS_SAVED = 'saved';

interface Props {
  settings: EngineSettings;
  /** Index of the engine in the list; -1 for a new one, null while the editor is closed. */
  index: number | null;
  onClose: () => void;
}

export function SavedEngineEditor({ settings, index, onClose }: Props) {
  const { characters, samplerPresets, savedEngines, endpoints } = useStore(settings.state);
  // Copies the three labels and nothing else, so that editing just the title doesn't put an
  // address or key in the draft.
  const [label, set, keep] = useDraft<EditedEngine>(index, EMPTY, (at) => {
    const { title, attachedCharId, samplerPresetId } = settings.now.savedEngines[at] ?? EMPTY;
    return { title, attachedCharId, samplerPresetId };
  });
  // Undefined for a new engine too, since there is no element at -1. The choice of servers is then
  // hidden.
  const edited = index === null ? undefined : savedEngines[index];
  const servers = edited ? listServers(edited, endpoints) : [];
  // Both values must match, because two servers may share an address or a key. The result is -1
  // when none does, which selects 'As saved'.
  const taken = servers.findIndex(
    ({ server }) => server.modelPath === label.modelPath && server.apiKey === label.apiKey,
  );
  // Closes at once and doesn't wait for the engine to be stored.
  const save = (at: number) => {
    // What was chosen may have changed since: then the engine keeps its own.
    const { title, attachedCharId, samplerPresetId } = label;
    // With `taken` at -1, `servers[-1]` is undefined and the spread adds nothing. Otherwise the
    // fields of the current server are added last, not the copies held in the draft.
    void saveInferenceEngine(settings, at, { title, attachedCharId, samplerPresetId, ...servers[taken]?.server });
    onClose();
  };
  // The id is the value that gets stored and the name is only shown, so renaming a preset doesn't
  // break the attachment.
  const presets = samplerPresets.map(({ id, name }) => ({ value: id, label: name }));

  return (
    <EditorDialog
      icon="ph:engine"
      title="Edit Inference Preset"
      index={index}
      onKeep={keep}
      onClose={onClose}
      onSave={save}
      onDelete={(at) => void deleteInferenceEngine(settings, at)}
    >
      <Field
        label={t('Name')}
        placeholder={t('Type here...')}
        value={label.title ?? ''}
        onChangeText={(title) => set({ title })}
      />
      {edited && servers.length ? (
        <View style={styles.part}>
          <Text as="strong">{t('Address and API Key')}</Text>
          <Choices
            label={t('Address and API Key')}
            options={[
              { value: AS_SAVED, label: t('As saved') },
              ...servers.map(({ name }, place) => ({ value: String(place), label: name })),
            ]}
            value={taken < 0 ? AS_SAVED : String(taken)}
            onChange={(place) => {
              // '1' gives `servers[1]`. 'saved' becomes NaN, which finds no server, so the
              // engine's own address and key are taken.
              const { modelPath, apiKey } = servers[Number(place)]?.server ?? edited;
              // Both are set together, since `taken` is found by the pair.
              set({ modelPath, apiKey });
            }}
          />
          <Text as="note">{t('Those of your endpoints may have changed since this engine was saved.')}</Text>
        </View>
      ) : null}
      <View style={styles.part}>
        <Text as="strong">{t('Attach Sampler Preset')}</Text>
        <Choices
          label={t('Attach Sampler Preset')}
          options={[{ value: GLOBAL, label: t('Global') }, ...presets]}
          value={label.samplerPresetId ?? GLOBAL}
          onChange={(id) => set({ samplerPresetId: id === GLOBAL ? null : id })}
        />
        {label.samplerPresetId && !label.attachedCharId ? (
          <Text as="note">{t('Only chats with the characters that you attach below use this preset.')}</Text>
        ) : null}
      </View>
      <View style={styles.part}>
        <Text as="strong">{t('Attach to Character')}</Text>
        <SelectCharacters
          chars={characters}
          multiple
          initiallySelected={label.attachedCharId?.split(',').filter(Boolean)}
          onSelect={(ids) => set({ attachedCharId: ids.join(',') })}
        />
      </View>
    </EditorDialog>
  );
}

const styles = StyleSheet.create({ part: { gap: space.s } });
