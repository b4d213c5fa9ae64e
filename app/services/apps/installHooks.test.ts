import { expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH, LTM_PATH } from '../../config/folders.ts';
import { VEYRA_APPS } from '../../models/apps/VEYRA_APPS.ts';
import { LIVE2D_CHARACTERS } from '../../models/characters/CHARACTERS.ts';
import { Database } from '../database/Database.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { makeStartFolders } from '../startup/storageFolders.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { CONVO_SUMMARY_TASK_ID_PREFIX } from '../tasks/taskIds.ts';

const app = (screen: string) => {
  const found = VEYRA_APPS.find((record) => record.screen === screen);
  if (!found) throw new Error(`No mini-app has the screen ${screen}`);
  return found;
};

test('uninstalling Dream removes its messages and settings, but no other notifications', async () => {
  const { PROACTIVE_CHAT_ALLOWED_CHARACTERS_SETTING: allowed, PROACTIVE_CHAT_FREQUENCY_SETTING: frequency } =
    UserSettingKey;
  for (const id of ['proactive-message-1', 'veyra-horoscope-notif-id', 'proactive-message-12']) {
    await phone.notices.schedule({ id, title: 'Hello', channelId: 'veyra-chats' }, { at: Date.now() + 1e6 });
  }
  await UserSettingsService.saveSetting(allowed, ['kip']);
  await UserSettingsService.saveSetting(frequency, 'frequent');

  const database = await Database.getInstance();
  await database.insertUnreadMessage(Date.now() - 1e6, 'Come', 'kip', null);
  await database.insertUnreadMessage(Date.now() + 1e6, 'Coming', 'james', null);

  await app('DreamAppScreen').onUninstall?.();
  expect(await database.findUnreadWriters()).toEqual(['kip']);

  const left = await phone.notices.scheduled();
  expect(left.map(({ notice }) => notice.id)).toEqual(['veyra-horoscope-notif-id']);
  expect(await UserSettingsService.getSetting(allowed)).toEqual([]);
  expect(await UserSettingsService.getSetting(frequency)).toBe('moderate');
});

test('the installation continues while the user is asked for exact alarms', async () => {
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

test('installing Live2D copies the pictures of its characters to their paths', async () => {
  await app('Live2dAppScreen').onInstall?.();
  for (const { imageName, backgroundImageName, chatBackgroundImage } of LIVE2D_CHARACTERS) {
    for (const picture of [imageName, backgroundImageName, chatBackgroundImage]) {
      expect((await phone.files.stat(picture)).size).toBeGreaterThan(0);
    }
  }
});

test('uninstalling Hexagon Inference switches to the CPU', async () => {
  await UserSettingsService.saveSetting(UserSettingKey.GPU_DEVICE, 'opencl');
  await UserSettingsService.saveSetting(UserSettingKey.NGL, 999);
  await app('QNNInferenceAppScreen').onUninstall?.();
  expect(await UserSettingsService.getSetting(UserSettingKey.GPU_DEVICE)).toBeNull();
  expect(await UserSettingsService.getSetting(UserSettingKey.NGL)).toBe(0);
});

test('uninstalling Long Term Memory deletes all memories', async () => {
  await makeStartFolders();
  const { MEMORY } = await Database.getInstance();
  const memory = { sessionId: 's', minTimestamp: 1, maxTimestamp: 1, knowledgeGraphJSON: null, characterId: 'veyra' };
  await MEMORY.insertCollected('s', 5, [{ ...memory, summary: 'Likes rain', rawText: 'I like rain' }]);
  const database = await Database.getInstance();
  await database.insertOrUpdateImpression('veyra', 'Seems to like rain', 1);
  const task = {
    type: 'infer',
    note: '',
    inputJSON: '{"text": "I like rain"}',
    queuePosition: 0,
    timeTakenMs: 0,
  } as const;
  await TaskMgrService.queueTask({ ...task, id: `${CONVO_SUMMARY_TASK_ID_PREFIX}1.json` });
  await app('LongTermMemoryScreen').onUninstall?.();
  expect(await MEMORY.getAllMemories()).toEqual([]);
  expect(await database.getAllCharImpressions()).toEqual([]);
  expect(await TaskMgrService.getPendingTaskIds()).toEqual([]);
  // After a new installation, the chats are processed again.
  expect(await MEMORY.findCollectedUntil('s')).toBe(0);
});

test.each([
  ['ExecutorchAppScreen', `${APP_DATA_PATH}/executorch`, 'gemma3_tokenizer.model'],
  ['MobileVLMAppScreen', `${APP_DATA_PATH}/mobilevlm`, 'mobilevlm2-1.7b.gguf'],
  ['VoiceChatAppScreen', `${APP_DATA_PATH}/voice-chat/kroko-en`, 'en_decoder.onnx'],
])('%s needs an update until its newest file exists', async (screen, folder, file) => {
  await phone.files.makeFolder(folder);
  expect(await app(screen).needsUpdate?.()).toBe(true);
  await phone.files.writeText(`${folder}/${file}`, 'x');
  expect(await app(screen).needsUpdate?.()).toBe(false);
});

test('larger mini-apps check for updates with their services', async () => {
  await phone.files.makeFolder(LTM_PATH);
  expect(await app('LongTermMemoryScreen').needsUpdate?.()).toBe(true);
  expect(await app('StableDiffusionAppScreen').needsUpdate?.()).toBe(true);
  await phone.files.makeFolder(`${APP_DATA_PATH}/sd/cvtbase`);
  expect(await app('StableDiffusionAppScreen').needsUpdate?.()).toBe(false);
});
