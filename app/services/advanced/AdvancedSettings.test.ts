/*
 * Drives the form as the screen does, then looks at its values, at the alerts and at what has
 * reached the store or the file system. Numbers are stored after leave() has already returned, so
 * those tests poll with vi.waitFor. Switches, presets and the device return a promise that can be
 * awaited. Failures are simulated by letting a single call to the phone reject.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { CACHES } from '../../config/folders.ts';
import type { SamplerPreset } from '../../models/User.ts';
import { getSamplerSettings } from '../chat/replies/samplerSettings.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { AdvancedSettings } from './AdvancedSettings.ts';

const alerts = vi.spyOn(phone.alerts, 'show');
const prompt = vi.spyOn(phone.alerts, 'prompt');

beforeEach(async () => {
  // Alerts answer -1 unless a test says otherwise; the test on presets answers 1 to confirm its
  // deletions.
  alerts.mockReset().mockResolvedValue(-1);
  await phone.files.makeFolder(`${CACHES}/sessions`);
  await phone.files.makeFolder('/documents/character_exts');
});

/**
 * Gives a form that has finished loading. Opening a second one shows what a later visit to the
 * screen would find.
 */
async function open(): Promise<AdvancedSettings> {
  const settings = new AdvancedSettings();
  await settings.load();
  return settings;
}
/**
 * Reads past the form, so a value that is merely on show can't pass for a stored one.
 */
const read = UserSettingsService.getSetting;

test('a wrong number holds the screen, and what is typed reads as far as it is a number', async () => {
  const settings = await open();
  // The form keeps numbers as texts, exactly as the input fields show them.
  expect(settings.values).toMatchObject({ temp: '0.82', topK: '40', nBatch: '0', maxResponseLength: '-1' });
  settings.change({ temp: '-0.1' });
  settings.change({ topK: '' });
  settings.change({ contextSize: '8k' });
  // Negative numbers are accepted here: this entry causes no error and is stored as -7 at the end.
  settings.change({ maxResponseLength: '-7' });
  // Three of the four entries are wrong: -0.1 is out of range, while an empty text and '8k' are no
  // numbers at all. One error is enough to hold the screen.
  expect(settings.leave()).toBe(false);
  expect(settings.state.getState().errors).toEqual({
    temp: 'Temperature must be greater than 0',
    topK: 'Top K must be a number',
    contextSize: 'Context Length must be a number',
  });
  settings.change({ temp: '0.7' });
  // A decimal comma counts as a point, so this becomes 0.05.
  settings.change({ minP: '0,05' });
  // Cut to the whole number 1, not rounded to 2.
  settings.change({ topK: '1.9' });
  // Now a number but out of range, so the field stays wrong with another message.
  settings.change({ contextSize: '0' });
  expect(settings.leave()).toBe(false);
  expect(settings.state.getState().errors).toEqual({ contextSize: 'Context Length must be greater than 0' });
  settings.change({ contextSize: '2048' });
  expect(settings.leave()).toBe(true);
  await vi.waitFor(async () => expect(await getSamplerSettings()).toMatchObject({ temp: 0.7, minP: 0.05, topK: 1 }));
  expect((await getSamplerSettings()).maxResponseLength).toBe(-7);
});

test('only another context length empties the caches', async () => {
  const cached = `${CACHES}/sessions/chat`;
  // An empty file will do, as only its existence is checked.
  await phone.files.writeText(cached, '');
  await phone.files.makeFolder(`${CACHES}/prompts`);
  const same = await open();
  same.change({ topP: '0.9' });
  same.leave();
  // Waits until the number has been stored. Checked earlier, the file would still be there even if
  // storing did empty the caches.
  await vi.waitFor(async () => expect(await read(UserSettingKey.TOP_P_SETTING)).toBe(0.9));
  expect(await phone.files.exists(cached)).toBe(true);
  const longer = await open();
  longer.change({ contextSize: '4096' });
  longer.leave();
  await vi.waitFor(async () => expect(await phone.files.exists(cached)).toBe(false));
});

test('values that could not be read are not overwritten by those on show', async () => {
  await UserSettingsService.saveSetting(UserSettingKey.MIN_P_SETTING, 0.3);
  // Only one call fails: the form opens without the stored values, while 0.3 remains in the store.
  const reading = vi.spyOn(phone.store, 'getMany').mockRejectedValueOnce(new Error('No key.'));
  const settings = await open();
  expect(alerts).toHaveBeenCalledWith('Error', 'No key.');
  reading.mockRestore();
  settings.change({ xtcProbability: '0.5' });
  settings.leave();
  await vi.waitFor(async () => expect(await read(UserSettingKey.XTC_PROBABILITY)).toBe(0.5));
  // The user changed only the XTC probability, so leaving must not write the number on show over
  // this one.
  expect(await read(UserSettingKey.MIN_P_SETTING)).toBe(0.3);
});

test('a switch goes back when it can’t be stored', async () => {
  const settings = await open();
  const storing = vi.spyOn(phone.store, 'set').mockRejectedValueOnce(new Error('No space left'));
  await settings.toggleFlashAttn(false);
  expect(settings.values.flashAttention).toBe(true);
  expect(alerts).toHaveBeenCalledWith('Error', 'No space left');
  storing.mockRestore();
});

test('background work ends as soon as the user wants none', async () => {
  const settings = await open();
  const cancel = vi.spyOn(phone.TaskMgr, 'cancelBackgroundTasksQueue');
  // The setting is a negative: false permits background work, so there is nothing to cancel.
  await settings.toggleDoNotProcessBGTasksWhenIdle(false);
  expect(cancel).not.toHaveBeenCalled();
  await settings.toggleDoNotProcessBGTasksWhenIdle(true);
  expect(cancel).toHaveBeenCalledOnce();
});

test('an accelerator counts once it computes; otherwise the earlier choice stays', async () => {
  const settings = await open();
  // The first start of the device fails, so device and layers must return to null and '0'. The
  // second one succeeds.
  const prepare = vi.spyOn(phone.LlamaCpp, 'llamaBackendInit').mockRejectedValueOnce(new Error('No driver.'));
  await settings.selectGPUDevice('vulkan');
  expect(alerts).toHaveBeenCalledWith('Failed to set hardware acceleration', 'No driver.');
  expect(settings.values).toMatchObject({ device: null, layers: '0' });
  prepare.mockResolvedValueOnce();
  await settings.selectGPUDevice('vulkan');
  expect(settings.values).toMatchObject({ device: 'vulkan', layers: '999' });
  // The form holds '999' as text, the store holds the number.
  expect(await read(UserSettingKey.NGL)).toBe(999);
  await settings.selectGPUDevice(null);
  expect(await phone.store.get(UserSettingKey.GPU_DEVICE)).toBeNull();
});

test('presets fill the fields, and the user’s own last', async () => {
  const settings = await open();
  const [precise, initial] = settings.values.presets as [SamplerPreset, SamplerPreset];
  settings.selectPreset(initial);
  // No selection is stored: a preset counts as selected when the fields hold its values.
  expect(settings.getSelectedSamplerPresetIds()).toEqual(['default']);
  settings.selectPreset(precise);
  expect(settings.values).toMatchObject({ temp: '0.2', topP: '0.2', minP: '0', contextSize: '2048' });
  // The same number as '0.2' but another text, and that is enough to deselect the preset.
  settings.change({ temp: '0.20' });
  expect(settings.getSelectedSamplerPresetIds()).toEqual([]);

  // Button 1 is OK. The empty text leads to the name 'New Preset'.
  prompt.mockResolvedValue({ button: 1, text: '' });
  // No number, so no preset is made and the list keeps its three built-in ones.
  settings.change({ temp: 'warm' });
  await settings.saveCurrentAsSamplerPreset();
  expect(settings.values.presets).toHaveLength(3);
  settings.change({ temp: '0.4' });
  await settings.saveCurrentAsSamplerPreset();
  // The form now lists four presets, but the store holds only the user's own.
  const [own] = (await read(UserSettingKey.SAMPLER_PRESETS)) as [SamplerPreset];
  expect(own).toMatchObject({ name: 'New Preset', temp: 0.4 });
  expect(settings.getSelectedSamplerPresetIds()).toEqual([own.id]);

  alerts.mockResolvedValue(1);
  // Built-in presets are not stored, so removing one does not last: the form opened at the end
  // lists all three again.
  await settings.deleteSamplerPreset('creative');
  await settings.deleteSamplerPreset(own.id);
  expect(await read(UserSettingKey.SAMPLER_PRESETS)).toEqual([]);
  expect((await open()).values.presets.map(({ name }) => name)).toEqual(['Precise', 'Default', 'Creative']);
});
