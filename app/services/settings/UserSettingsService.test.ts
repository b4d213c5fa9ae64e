/*
 * Checks that settings survive the way through the text store, that damaged or missing texts end
 * in defaults, and that callers can't alter those defaults. Some tests write to `phone.store` or
 * `phone.files` directly, to create states that the service itself wouldn't save. The store and
 * the service's cache outlive a single test, so both are reset before each one.
 */
import { beforeEach, expect, test } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { LTM_PATH, REFERENCES_APP_PATH } from '../../config/folders.ts';
import type { MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import { DEFAULT_PROMPT_SETTINGS } from '../../models/promptFormats.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../models/User.ts';
import { ENABLED_APPS_SETTING, INFERENCE_SETTINGS, USER_SETTING_DEFAULTS, UserSettingKey } from './UserSettingKey.ts';
import { UserSettingsService } from './UserSettingsService.ts';

/**
 * Works without the class in front because the static methods refer to `UserSettingsService` by
 * name and not through `this`.
 */
const { getSetting, saveSetting } = UserSettingsService;

beforeEach(async () => {
  // Covers the enum's keys and the two outside it, but not the persona's keys, which have no entry
  // among the defaults.
  for (const key of Object.keys(USER_SETTING_DEFAULTS)) await phone.store.remove(key);
  // Removing the text from the store leaves the cached list in place. `removeSetting` also drops
  // that, so `getEnabledApps` reads afresh.
  await UserSettingsService.removeSetting(ENABLED_APPS_SETTING);
});

test('every key has a default, and a default handed out is the caller’s own', async () => {
  const keys = Object.values(UserSettingKey);
  // Two members with the same text would share one stored value. The set would then be smaller
  // than the list.
  expect(new Set(keys).size).toBe(keys.length);
  expect(keys.filter((key) => !Object.hasOwn(USER_SETTING_DEFAULTS, key))).toEqual([]);
  expect(await UserSettingsService.getMultipleSettings(keys)).toMatchObject({ 'temp-setting': 0.82 });
  // Changes the returned list without saving it. If the default were handed out uncopied, the next
  // read would contain this persona.
  (await getSetting(UserSettingKey.SAVED_PERSONAS)).push({ name: 'x', desc: '', profileImg: null });
  expect(await getSetting(UserSettingKey.SAVED_PERSONAS)).toEqual([]);
});

test.each([
  [UserSettingKey.VOICE_CHAT_IDLE_PROMPT, '42'],
  [UserSettingKey.REFERENCE_INJECT_PREFIX, '"quoted"'],
  [UserSettingKey.REFERENCE_INJECT_SUFFIX, ']\n\n'],
  [UserSettingKey.VOICE_CHAT_DEFAULT_VOICE_ID, '12'],
  [UserSettingKey.MIN_P_SETTING, 0.1],
  [UserSettingKey.CHAT_HAPTICS, false],
  [UserSettingKey.HA_DEVICES, ['HTP0', 'HTP1']],
  [UserSettingKey.TRANSLATE_LLM_SETTINGS, { fromLang: 'de', modelLang: 'en', toLang: 'de' }],
])('%s comes back as it was saved: %j', async (key, value) => {
  // The table mixes keys and values of different types, so the compiler can't match them up. The
  // cast switches that check off here.
  await saveSetting(key, value as never);
  expect(await getSetting(key)).toEqual(value);
  await saveSetting(key, null);
  expect(await getSetting(key)).toEqual(USER_SETTING_DEFAULTS[key]);
});

test('a text that isn’t of the kind reads as the kind allows', () => {
  expect(UserSettingsService.parseSettingValue(UserSettingKey.N_BATCH_SETTING, ' 12abc')).toBe(12);
  expect(UserSettingsService.parseSettingValue(UserSettingKey.CHAT_HAPTICS, 'TRUE')).toBe(false);
});

test('changes of the enabled mini-apps made at once are all kept', async () => {
  const add = (screen: MiniAppName) => UserSettingsService.changeEnabledApps((apps) => [...apps, screen]);
  // Throws inside its turn, between other changes, to show that a failure reaches its own caller
  // and doesn't hold up those that follow.
  const failing = UserSettingsService.changeEnabledApps(() => {
    throw new Error('no');
  });
  await Promise.all([
    add('PythonAppScreen'),
    expect(failing).rejects.toThrow('no'),
    add('RoleplayScreen'),
    add('MiroStatScreen'),
  ]);
  const apps = ['InferenceSettingsScreen', 'PythonAppScreen', 'RoleplayScreen', 'MiroStatScreen'];
  expect(await UserSettingsService.getEnabledApps()).toEqual(apps);
  expect(await phone.store.get(ENABLED_APPS_SETTING)).toBe(JSON.stringify(apps));
});

test('mini-apps with models count by their files', async () => {
  // The list names this mini-app, but its model file doesn't exist, so it is left out below.
  await UserSettingsService.saveEnabledApps(['AgentsAppScreen']);
  // The folder alone isn't enough: the references also need the embedding model, which is written
  // further down.
  await phone.files.makeFolder(REFERENCES_APP_PATH);
  expect(await UserSettingsService.getEnabledApps()).toEqual([]);
  await phone.files.makeFolder(`${LTM_PATH}/bart-large-cnn`);
  await phone.files.writeText(`${LTM_PATH}/bge_quantized.onnx`, '');
  expect(await UserSettingsService.getEnabledApps()).toEqual(['ReferencesAppScreen', 'LongTermMemoryScreen']);
  await phone.files.delete(LTM_PATH);
});

test('a character gets the engine set-ups attached to exactly its id', async () => {
  const attached = (title: string, attachedCharId: string) => ({
    ...DEFAULT_INFERENCE_SETTINGS,
    title,
    attachedCharId,
  });
  await saveSetting(UserSettingKey.SAVED_INFERENCE_SETTINGS, [
    attached('both', 'custom-3,veyra'),
    attached('one', 'veyra'),
  ]);
  const titles = async (id: string) => (await UserSettingsService.getInferenceSettings(id)).map(({ title }) => title);
  expect(await titles('veyra')).toEqual(['both', 'one']);
  expect(await titles('custom-3')).toEqual(['both']);
  // `custom-3` is only the beginning of this id, so nothing matches and the global set-up is
  // returned, whose title is null.
  expect(await titles('custom-30')).toEqual([null]);
});

test('the default persona also goes into the global engine set-up', async () => {
  // Relies on no earlier test having saved a persona.
  expect(await UserSettingsService.getDefaultPersona()).toMatchObject({ name: 'User', profileImg: null });
  await UserSettingsService.saveDefaultPersona({ name: '', desc: 'Sails.', profileImg: null });
  // The empty name counts as saved and isn't replaced by `User`. The null picture was stored as an
  // empty text and returns as one.
  expect(await UserSettingsService.getDefaultPersona()).toEqual({ name: '', desc: 'Sails.', profileImg: '' });
  const [setUp] = await UserSettingsService.getInferenceSettings();
  expect(setUp?.persona?.desc).toBe('Sails.');
  expect(DEFAULT_INFERENCE_SETTINGS.persona?.name).toBe('User');
});

test('a stored value of another kind counts as none', async () => {
  const { SAVED_PERSONAS, PROMPT_SETTINGS_KEY } = UserSettingKey;
  // Valid JSON of the wrong kind, a text that isn't JSON, and a list whose only entry is null:
  // each must end as an empty list.
  for (const damaged of ['null', '{}', '5', 'torn', '[null]']) {
    await phone.store.set(SAVED_PERSONAS, damaged);
    expect(await UserSettingsService.getSetting(SAVED_PERSONAS)).toEqual([]);
  }
  // In JavaScript a list is an object too, so this case needs the separate comparison with
  // `Array.isArray`.
  await phone.store.set(PROMPT_SETTINGS_KEY, '[]');
  expect(await UserSettingsService.getSetting(PROMPT_SETTINGS_KEY)).toEqual(DEFAULT_PROMPT_SETTINGS);
  await phone.store.set(INFERENCE_SETTINGS, 'null');
  expect(await UserSettingsService.getInferenceSettings()).toMatchObject([{ type: 'local', modelPath: '' }]);
});
