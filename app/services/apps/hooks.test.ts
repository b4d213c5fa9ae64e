import { expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH, LTM_PATH } from '../../config/folders.ts';
import { VEYRA_APPS } from '../../models/apps/VEYRA_APPS.ts';
import { LIVE2D_CHARACTERS } from '../../models/characters/CHARACTERS.ts';
import { Database } from '../database/Database.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';

const app = (screen: string) => {
  const found = VEYRA_APPS.find((record) => record.screen === screen);
  if (!found) throw new Error(`No mini-app has the screen ${screen}`);
  return found;
};

test('removing Dream takes back its messages and settings, and leaves other notices', async () => {
  const { PROACTIVE_CHAT_ALLOWED_CHARACTERS_SETTING: allowed, PROACTIVE_CHAT_FREQUENCY_SETTING: frequency } =
    UserSettingKey;
  for (const id of ['proactive-message-1', 'veyra-horoscope-notif-id', 'proactive-message-12']) {
    await phone.notices.schedule({ id, title: 'Hello', channelId: 'veyra-chats' }, { at: Date.now() + 1e6 });
  }
  await UserSettingsService.saveSetting(allowed, ['kip']);
  await UserSettingsService.saveSetting(frequency, 'frequent');

  await app('DreamAppScreen').onUninstall?.();

  const left = await phone.notices.scheduled();
  expect(left.map(({ notice }) => notice.id)).toEqual(['veyra-horoscope-notif-id']);
  expect(await UserSettingsService.getSetting(allowed)).toEqual([]);
  expect(await UserSettingsService.getSetting(frequency)).toBe('moderate');
});

test('an installation goes on while the user is asked for exact alarms', async () => {
  await phone.control.permission('exactAlarms', false);
  const press: ((button: number) => void)[] = [];
  const show = vi.spyOn(phone.alerts, 'show').mockImplementation(() => new Promise((answer) => press.push(answer)));
  const openSettings = vi.spyOn(phone.notices, 'openAlarmSettings').mockResolvedValue();

  await app('AgentsAppScreen').onInstall?.();
  expect(show).toHaveBeenCalledWith('Alarm Permission Required', expect.stringContaining('Veyra Agents'), [
    { text: 'OK' },
  ]);
  expect(openSettings).not.toHaveBeenCalled();
  press[0]?.(0);
  await vi.waitFor(() => expect(openSettings).toHaveBeenCalled(), 10_000);
  vi.restoreAllMocks();
});

test('installing Live2D puts the pictures of its characters where their records look', async () => {
  await app('Live2dAppScreen').onInstall?.();
  for (const { imageName, backgroundImageName, chatBackgroundImage } of LIVE2D_CHARACTERS) {
    for (const picture of [imageName, backgroundImageName, chatBackgroundImage]) {
      expect((await phone.files.stat(picture)).size).toBeGreaterThan(0);
    }
  }
});

test('removing Hexagon Inference returns to the CPU', async () => {
  await UserSettingsService.saveSetting(UserSettingKey.GPU_DEVICE, 'opencl');
  await UserSettingsService.saveSetting(UserSettingKey.NGL, 999);
  await app('QNNInferenceAppScreen').onUninstall?.();
  expect(await UserSettingsService.getSetting(UserSettingKey.GPU_DEVICE)).toBeNull();
  expect(await UserSettingsService.getSetting(UserSettingKey.NGL)).toBe(0);
});

test('removing Long Term Memory forgets everything', async () => {
  const { MEMORY } = await Database.getInstance();
  const memory = { sessionId: 's', minTimestamp: 1, maxTimestamp: 1, knowledgeGraphJSON: null, characterId: 'veyra' };
  await MEMORY.insertCollected('s', 5, [{ ...memory, summary: 'Likes rain', rawText: 'I like rain' }]);
  await app('LongTermMemoryScreen').onUninstall?.();
  expect(await MEMORY.getAllMemories()).toEqual([]);
  // Installed again, it learns the chats anew.
  expect(await MEMORY.findCollectedUntil('s')).toBe(0);
});

test.each([
  ['ExecutorchAppScreen', `${APP_DATA_PATH}/executorch`, 'gemma3_tokenizer.model'],
  ['MobileVLMAppScreen', `${APP_DATA_PATH}/mobilevlm`, 'mobilevlm2-1.7b.gguf'],
  ['VoiceChatAppScreen', `${APP_DATA_PATH}/voice-chat/kroko-en`, 'en_decoder.onnx'],
])('%s needs an update until its newest file is there', async (screen, folder, file) => {
  await phone.files.makeFolder(folder);
  expect(await app(screen).needsUpdate?.()).toBe(true);
  await phone.files.writeText(`${folder}/${file}`, 'x');
  expect(await app(screen).needsUpdate?.()).toBe(false);
});

test('the larger mini-apps ask their own services', async () => {
  await phone.files.makeFolder(LTM_PATH);
  expect(await app('LongTermMemoryScreen').needsUpdate?.()).toBe(true);
  expect(await app('StableDiffusionAppScreen').needsUpdate?.()).toBe(true);
  await phone.files.makeFolder(`${APP_DATA_PATH}/sd/cvtbase`);
  expect(await app('StableDiffusionAppScreen').needsUpdate?.()).toBe(false);
});
