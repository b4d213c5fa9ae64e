import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { CACHES } from '../../config/folders.ts';
import type { SamplerPreset } from '../../models/User.ts';
import { getSamplerSettings } from '../chat/replies/samplerSettings.ts';
import { KVCacheType, UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { AdvancedSettings } from './AdvancedSettings.ts';

const alerts = vi.spyOn(phone.alerts, 'show');
const prompt = vi.spyOn(phone.alerts, 'prompt');
const restart = vi.spyOn(phone.VeyraNativeUtils, 'forceRestart').mockResolvedValue();

beforeEach(async () => {
  alerts.mockReset().mockResolvedValue(-1);
  restart.mockClear();
  await phone.files.makeFolder(`${CACHES}/sessions`);
  await phone.files.makeFolder('/documents/character_exts');
});

async function open(): Promise<AdvancedSettings> {
  const settings = new AdvancedSettings();
  await settings.open();
  return settings;
}
const read = UserSettingsService.getSetting;

test('a wrong number holds the screen, and what is typed reads as far as it is a number', async () => {
  const settings = await open();
  expect(settings.now.texts).toMatchObject({ temp: '0.82', topK: '40', nBatch: '8', maxResponseLength: '-1' });
  settings.setText('temp', '-0.1');
  settings.setText('topK', '');
  settings.setText('maxResponseLength', '-7');
  expect(settings.leave()).toBe(false);
  expect(settings.now.problems).toEqual({
    temp: 'Temperature must be greater than 0',
    topK: 'Top K must be a number',
  });
  settings.setText('temp', '0.7');
  settings.setText('minP', '0,05');
  settings.setText('topK', '1.9');
  expect(settings.leave()).toBe(true);
  await vi.waitFor(async () => expect(await getSamplerSettings()).toMatchObject({ temp: 0.7, minP: 0.05, topK: 1 }));
  expect((await getSamplerSettings()).maxResponseLength).toBe(-7);
});

test('only another context length empties the caches', async () => {
  const cached = `${CACHES}/sessions/chat`;
  await phone.files.writeText(cached, '');
  const same = await open();
  same.setText('topP', '0.9');
  same.leave();
  await vi.waitFor(async () => expect(await read(UserSettingKey.TOP_P_SETTING)).toBe(0.9));
  expect(await phone.files.exists(cached)).toBe(true);
  const longer = await open();
  longer.setText('contextSize', '4096');
  longer.leave();
  await vi.waitFor(async () => expect(await phone.files.exists(cached)).toBe(false));
});

test('values that could not be read are not overwritten by those on show', async () => {
  await UserSettingsService.saveSetting(UserSettingKey.MIN_P_SETTING, 0.3);
  const reading = vi.spyOn(phone.store, 'getMany').mockRejectedValueOnce(new Error('No key.'));
  const settings = await open();
  expect(alerts).toHaveBeenCalledWith('Error', 'No key.');
  reading.mockRestore();
  settings.setText('xtcProbability', '0.5');
  settings.leave();
  await vi.waitFor(async () => expect(await read(UserSettingKey.XTC_PROBABILITY)).toBe(0.5));
  expect(await read(UserSettingKey.MIN_P_SETTING)).toBe(0.3);
});

test('a restart keeps the numbers that were typed', async () => {
  const settings = await open();
  settings.setText('dryBase', '1.5');
  settings.setText('dryMultiplier', 'many');
  alerts.mockResolvedValue(0);
  await settings.toggleEnableCpuRepack(true);
  expect(restart).toHaveBeenCalledOnce();
  expect(await read(UserSettingKey.DRY_BASE)).toBe(1.5);
  expect(await read(UserSettingKey.DRY_MULTIPLIER)).toBe(0.8);
});

test('a switch goes back when it can’t be stored', async () => {
  const settings = await open();
  const storing = vi.spyOn(phone.store, 'set').mockRejectedValueOnce(new Error('No space left'));
  await settings.toggleFlashAttn(false);
  expect(settings.now.flashAttention).toBe(true);
  expect(alerts).toHaveBeenCalledWith('Error', 'No space left');
  storing.mockRestore();
});

test('background work ends as soon as the user wants none', async () => {
  const settings = await open();
  const cancel = vi.spyOn(phone.TaskMgr, 'cancelBackgroundTasksQueue');
  await settings.toggleDoNotProcessBGTasksWhenIdle(false);
  expect(cancel).not.toHaveBeenCalled();
  await settings.toggleDoNotProcessBGTasksWhenIdle(true);
  expect(cancel).toHaveBeenCalledOnce();
});

test('accelerators that don’t fit are refused', async () => {
  const settings = await open();
  const info = await phone.system.info();
  vi.spyOn(phone.system, 'info').mockResolvedValue({ ...info, hardware: 'QCOM' });
  alerts.mockResolvedValueOnce(0);
  expect(await settings.selectGPUDevice('qualcomm')).toBe(true);
  await settings.selectGPUDevice('vulkan');
  expect(settings.now).toMatchObject({ device: null, texts: { layers: '0' } });
  await settings.selectGPUDevice('opencl');
  expect(settings.now).toMatchObject({ device: 'opencl', texts: { layers: '999' } });
  await settings.toggleKvCacheType(KVCacheType.Q8_0);
  expect(alerts.mock.lastCall?.[1]).toContain('OpenCL only supports F16');
  await settings.selectGPUDevice(null);
  expect(await phone.store.get(UserSettingKey.GPU_DEVICE)).toBeNull();
});

test('presets fill the fields, and the user’s own last', async () => {
  const settings = await open();
  const [precise, initial] = settings.now.presets as [SamplerPreset, SamplerPreset];
  settings.selectPreset(initial);
  expect(settings.getSelectedSamplerPresetIds()).toEqual(['default']);
  settings.selectPreset(precise);
  expect(settings.now.texts).toMatchObject({ temp: '0.2', topP: '0.2', minP: '0', contextSize: '2048' });
  settings.setText('temp', '0.20');
  expect(settings.getSelectedSamplerPresetIds()).toEqual([]);

  prompt.mockResolvedValue({ button: 1, text: '' });
  settings.setText('temp', 'warm');
  await settings.saveCurrentAsSamplerPreset();
  expect(settings.now.presets).toHaveLength(3);
  settings.setText('temp', '0.4');
  await settings.saveCurrentAsSamplerPreset();
  const [own] = (await read(UserSettingKey.SAMPLER_PRESETS)) as [SamplerPreset];
  expect(own).toMatchObject({ name: 'New Preset', temp: 0.4 });
  expect(settings.getSelectedSamplerPresetIds()).toEqual([own.id]);

  alerts.mockResolvedValue(1);
  await settings.deleteSamplerPreset('creative');
  await settings.deleteSamplerPreset(own.id);
  expect(await read(UserSettingKey.SAMPLER_PRESETS)).toEqual([]);
  expect((await open()).now.presets.map(({ name }) => name)).toEqual(['Precise', 'Default', 'Creative']);
});
