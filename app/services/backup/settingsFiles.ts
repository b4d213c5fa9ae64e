/*
 * Copies settings between the app and JSON files in a backup folder. The table FILES pairs each
 * file name with a reader and a saver, and writing, checking and restoring all walk it in the same
 * order. The check parses the files without saving anything, so damage can be found before data
 * changes. Restoring parses each file again and saves it before it reads the next.
 */
import { phone } from '../../../phone/ports/phone.ts';
import { t } from '../../i18n/translation.ts';
import type { Persona } from '../../models/User.ts';
import { getMyPromptSettingPresets, saveMyPromptSettingPresets } from '../chat/prompts/myPromptFormats.ts';
import { UserSettingKey, type UserSettings } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { readSettingTexts, saveSettingTexts } from './settingTexts.ts';

type Progress = (text: string) => void;

/**
 * `save` takes `never` so that savers with different parameter types fit into one table. The
 * compiler therefore can't check what is passed; `readFile` tests the outer shape at run time.
 */
interface SettingsFile {
  name: string;
  backingUp: string;
  restoring: string;
  isList: boolean;
  read(): Promise<unknown>;
  save(value: never): Promise<void>;
}

/** Restored in this order: settings.json has the user's own profile, which replaces that of user.json. Early backups lack it. */
const FILES: SettingsFile[] = [
  {
    name: 'user.json',
    backingUp: 'Backing user info...',
    restoring: 'Reading user info...',
    isList: false,
    // Takes the persona of the first inference settings.
    read: async () => (await UserSettingsService.getInferenceSettings())[0].persona,
    save: (persona: Persona) => UserSettingsService.saveDefaultPersona(persona),
  },
  {
    name: 'settings.json',
    backingUp: 'Backing up settings...',
    restoring: 'Reading settings...',
    isList: false,
    read: readSettingTexts,
    save: saveSettingTexts,
  },
  {
    name: 'personas.json',
    backingUp: 'Backing up personas...',
    restoring: 'Reading personas...',
    ...setting(UserSettingKey.SAVED_PERSONAS),
  },
  {
    name: 'my_prompts.json',
    backingUp: 'Backing up custom prompts...',
    restoring: 'Reading custom prompts...',
    isList: true,
    read: getMyPromptSettingPresets,
    save: saveMyPromptSettingPresets,
  },
  {
    name: 'openai_settings.json',
    backingUp: 'Backing up OpenAI settings...',
    restoring: 'Reading OpenAI settings...',
    ...setting(UserSettingKey.OPENAI_API_SETTINGS_V2),
  },
  {
    name: 'sampler_presets.json',
    backingUp: 'Backing up sampler presets...',
    restoring: 'Reading sampler presets...',
    ...setting(UserSettingKey.SAMPLER_PRESETS),
  },
];

export async function writeSettingsFiles(folder: string, progress: Progress): Promise<void> {
  for (const { name, backingUp, read } of FILES) {
    progress(backingUp);
    await phone.files.writeText(`${folder}/${name}`, JSON.stringify(await read()));
  }
}

/** Fails if one of them is damaged. */
export async function checkSettingsFiles(folder: string): Promise<void> {
  // Stops at the first damaged file. A file that is absent passes.
  for (const file of FILES) await readFile(folder, file);
}

export async function restoreSettingsFiles(folder: string, progress: Progress): Promise<void> {
  for (const file of FILES) {
    const value = await readFile(folder, file);
    // What the backup lacks keeps its present value, and no progress is shown for it.
    if (value === undefined) continue;
    progress(file.restoring);
    await file.save(value);
  }
}

/**
 * The part of a table entry that is the same for settings holding a list under one key.
 */
function setting(key: keyof UserSettings) {
  return {
    isList: true,
    read: () => UserSettingsService.getSetting(key),
    save: (value: never) => UserSettingsService.saveSetting(key, value),
  };
}

/** Undefined if the backup lacks it. */
async function readFile(folder: string, { name, isList }: SettingsFile): Promise<undefined | never> {
  const path = `${folder}/${name}`;
  if (!(await phone.files.exists(path))) return undefined;
  // Malformed JSON fails here with the parser's own error, before the shape is tested.
  const value = JSON.parse(await phone.files.readText(path));
  // Null and arrays also have the type 'object', so both need their own test. For user.json, `[]`
  // fails because a list was found where `isList` is false.
  if (typeof value !== 'object' || value === null || Array.isArray(value) !== isList) {
    throw new Error(t('"{{file}}" is damaged.', { file: name }));
  }
  // The declared return type reduces to undefined. After the test for undefined in
  // `restoreSettingsFiles` the value thus has the type never, which `save` accepts.
  return value as never;
}
