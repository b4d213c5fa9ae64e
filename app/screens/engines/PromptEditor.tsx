/*
 * Edits one prompt format in a dialog: the pieces of text put around the system prompt and the
 * turns, and the model it is attached to. Presets and fields all write to one draft, from which
 * the matching pills and the example at the bottom are worked out again on each render. Saving
 * goes through a check that the format isn't empty, and only then is the draft stored.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Text } from '../../../design/Text.tsx';
import { colour, fonts, radius, roomForText, space } from '../../../design/theme.ts';
import { DropDown } from '../../components/controls/DropDown.tsx';
import { Field } from '../../components/controls/Field.tsx';
import { Switch } from '../../components/controls/Switch.tsx';
import { t } from '../../i18n/translation.ts';
import { PROMPT_FORMATS, type PromptSettings } from '../../models/promptFormats.ts';
import type { EngineSettings } from '../../services/engines/EngineSettings.ts';
import {
  deletePrompt,
  findMatchingPresets,
  isFormatEmpty,
  partsOf,
  savePrompt,
} from '../../services/engines/prompts.ts';
import { getFilenameFromPath } from '../../services/utils/paths.ts';
import { EditorDialog } from './EditorDialog.tsx';
import { Pills } from './Pills.tsx';
import { useDraft } from './useDraft.ts';
import { useRequired } from './useRequired.web.ts';

/**
 * `Required` makes the compiler ask for a value for every setting, including optional ones. Spread
 * beneath a stored format, it fills what that one lacks, so each input starts with a defined
 * value.
 */
const EMPTY: Required<PromptSettings> = {
  name: '',
  description: '',
  sys_prompt_start: '',
  sys_prompt_end: '',
  antiprompt: '',
  input_prefix: '',
  input_suffix: '',
  context_prefix: '',
  attach_to_model_path: null,
  disable_system_prompt: false,
};

/**
 * The settings that a text field can edit. The two left out aren't plain text and have a drop-down
 * and a switch of their own.
 */
type TextPart = Exclude<keyof PromptSettings, 'attach_to_model_path' | 'disable_system_prompt'>;

/**
 * These tables hold untranslated texts, since `field` calls `t` while rendering. Their order is
 * the order on screen.
 */
const NAMES: [part: TextPart, label: string, placeholder: string][] = [
  ['name', 'Prompt Name', 'Give your prompt a name'],
  ['description', 'Prompt Description', 'A short description for your prompt'],
];
/**
 * Apart from the name tables because the switch for the system prompt stands between these fields
 * and the next.
 */
const SYSTEM_PARTS: [part: TextPart, label: string][] = [
  ['sys_prompt_start', 'System Prompt Start'],
  ['sys_prompt_end', 'System Prompt End'],
];
/**
 * No placeholders here, so `field` falls back to 'Type here'.
 */
const TURN_PARTS: [part: TextPart, label: string][] = [
  ['antiprompt', 'Stop Phrase'],
  ['input_prefix', 'Input Prefix'],
  ['input_suffix', 'Input Suffix'],
  ['context_prefix', 'Context Prefix'],
];

/**
 * Shown as help only. Nothing in this editor replaces the templates, so the example displays them
 * as typed.
 */
const TEMPLATES = {
  '{{user}}': 'User first name',
  '{{char}}': 'Character first name',
  '{{instruction}}':
    "Veyra's instruction to your character. This is used in numerous apps such as Lorebooks, Long-term Memory, etc. Best to include this somewhere in your custom prompts.",
  '{{time}}': 'Current date and time',
};

/**
 * Used twice, as the visible warning and as the switch's label, so that screen readers announce
 * the same words.
 */
const NO_SYSTEM_PROMPT = 'Disable System Prompt (for advanced users only - may cause issues with some apps)';

/**
 * Handed to `useRequired` as the message for a format that is still empty.
 */
const EMPTY_FORMAT = 'Fill in the format, or begin with a preset';

/**
 * Joins the pieces without adding spaces or line breaks, so those must be in the pieces
 * themselves. With the input prefix 'User: ' and the input suffix ' Bot: ', the middle reads
 * 'User: Hello, how are you? Bot: My name is Veyra!'. The stop phrase comes last, after the reply.
 */
const exampleOf = (format: PromptSettings) =>
  [
    format.sys_prompt_start,
    '[This is where your character description and personalities will go.]',
    format.sys_prompt_end,
    format.input_prefix,
    'Hello, how are you?',
    format.input_suffix,
    'My name is Veyra!',
    format.antiprompt,
  ].join('');

/**
 * As with the other editors, the parent owns `index` and must set it to null in `onClose`, or the
 * dialog stays open.
 */
interface Props {
  settings: EngineSettings;
  /** Index of the format in the user's list; -1 for a new one, null while the editor is closed. */
  index: number | null;
  onClose: () => void;
}

export function PromptEditor({ settings, index, onClose }: Props) {
  // Offered in the drop-down by file name, but it is the path that is stored. An
  // `attach_to_model_path` of null selects 'None', and choosing 'None' puts null back.
  const models = useStore(settings.state, (state) => state.localModels);
  // `set` merges the given fields into the draft, so a field can pass just its own part and a
  // preset several at once.
  const [format, set, keep] = useDraft(index, EMPTY, (at) => ({ ...EMPTY, ...settings.now.prompts[at] }));
  // A preset is copied into the draft and can then be edited freely. There is no lasting link to
  // it: the pills shown as chosen come from comparing the draft by `findMatchingPresets`.
  const selectPreset = (name: string) => {
    const preset = PROMPT_FORMATS.find((known) => known.name === name);
    // Only what `partsOf` returns is replaced, and the rest of the draft stays.
    if (preset) set(partsOf(preset));
  };
  // Ties the check to one input: `check` decides whether saving may go on, `forget` is called on
  // closing, and `field` holds props for the System Prompt Start input.
  const start = useRequired(isFormatEmpty(format), t(EMPTY_FORMAT));
  // Used when the dialog is closed without saving, so that a message from this attempt isn't
  // carried into the next opening.
  const close = () => {
    start.forget();
    onClose();
  };
  // A failed check returns early, which leaves the dialog open with the draft intact. Otherwise it
  // closes without waiting for `savePrompt` to finish.
  const save = (at: number) => {
    if (!start.check()) return;
    void savePrompt(settings, at, format);
    onClose();
  };
  // Builds one input from a row of the tables above and is passed straight to `map`. The computed
  // key in `set` writes back to the same part that `value` reads. Every part except the name is
  // multiline, because formats often contain line breaks. The props from `start` are spread last,
  // so they override the ones above them.
  const field = ([part, label, placeholder = 'Type here']: [part: TextPart, label: string, placeholder?: string]) => (
    <Field
      key={part}
      label={t(label)}
      placeholder={t(placeholder)}
      value={format[part]}
      multiline={part !== 'name'}
      onChangeText={(text) => set({ [part]: text })}
      {...(part === 'sys_prompt_start' && start.field)}
    />
  );

  return (
    <EditorDialog
      icon="ph:book-open-text"
      title="Edit Prompt"
      index={index}
      onKeep={keep}
      save="Save Prompt"
      onClose={close}
      onSave={save}
      onDelete={(at) => void deletePrompt(settings, at)}
    >
      <View style={styles.part}>
        <Text as="strong">{t('Presets')}</Text>
        <Pills
          label={t('Presets')}
          options={PROMPT_FORMATS.map(({ name }) => name)}
          chosen={findMatchingPresets(format)}
          onPress={selectPreset}
        />
      </View>
      {NAMES.map(field)}
      {SYSTEM_PARTS.map(field)}
      <View style={styles.switch}>
        <Text as="small" style={styles.warning}>
          {t(NO_SYSTEM_PROMPT)}
        </Text>
        <Switch
          label={t(NO_SYSTEM_PROMPT)}
          value={format.disable_system_prompt}
          onValueChange={(disable_system_prompt) => set({ disable_system_prompt })}
        />
      </View>
      {TURN_PARTS.map(field)}
      <View style={styles.part}>
        <Text as="strong">{t('Attach prompt to your model')}</Text>
        <DropDown
          label={t('Attach prompt to your model')}
          options={[
            { label: t('None'), value: '' },
            ...models.map(({ name, path }) => ({ label: getFilenameFromPath(name), value: path })),
          ]}
          value={format.attach_to_model_path ?? ''}
          onChange={(path) => set({ attach_to_model_path: path || null })}
        />
      </View>
      <View style={styles.part}>
        <Text as="strong">{t('Available Templates')}</Text>
        {Object.entries(TEMPLATES).map(([template, meaning]) => (
          <View key={template} style={styles.template}>
            <Text as="note" style={styles.placeholder}>
              {template}
            </Text>
            <Text as="note" style={styles.meaning}>
              {t(meaning)}
            </Text>
          </View>
        ))}
      </View>
      <View style={styles.part}>
        <Text as="strong">{t('Example Prompt')}</Text>
        <Text as="note" selectable style={styles.example}>
          {exampleOf(format)}
        </Text>
      </View>
    </EditorDialog>
  );
}

/**
 * `overflowWrap` lets the example break inside long tokens without spaces, which would otherwise
 * run out of the box. The fixed width of `placeholder` lines the meanings up in a column.
 */
const styles = StyleSheet.create({
  part: { gap: space.s },
  switch: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  warning: { flex: 1, color: colour.danger },
  template: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.m },
  placeholder: { width: 104, color: colour.primary },
  meaning: roomForText(),
  example: {
    padding: space.m,
    borderRadius: radius.m,
    backgroundColor: colour.field,
    fontFamily: fonts.mono,
    fontSize: 12,
    overflowWrap: 'anywhere',
  },
});
