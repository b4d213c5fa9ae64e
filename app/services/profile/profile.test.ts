import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../models/User.ts';
import { Database } from '../database/Database.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { makeStartFolders } from '../startup/storageFolders.ts';
import { Impressions } from './Impressions.ts';
import { Profile, shownPersona } from './Profile.ts';

const stored = () => UserSettingsService.getDefaultPersona();

beforeAll(makeStartFolders);
beforeEach(async () => {
  vi.restoreAllMocks();
  await UserSettingsService.saveDefaultPersona({ name: 'Mara', desc: 'Plays the cello', profileImg: 'users/mara.jpg' });
});

test('saving before the profile has loaded changes only typed values', async () => {
  const profile = new Profile();
  profile.change({ desc: 'Bakes' });
  expect(await profile.save()).toBe(true);
  expect(await stored()).toEqual({ name: 'Mara', desc: 'Bakes', profileImg: 'users/mara.jpg' });
});

test('typed values stay after a visit to another screen, the others are updated', async () => {
  const profile = new Profile();
  await profile.read();
  profile.change({ name: '' });
  await UserSettingsService.saveDefaultPersona({ ...(await stored()), desc: 'Sails' });
  await UserSettingsService.saveInferenceSettings({ ...DEFAULT_INFERENCE_SETTINGS, type: 'openai' });
  await profile.read();
  expect(profile.state.getState()).toMatchObject({ isSavedBefore: true, usesCloud: true });
  await UserSettingsService.saveInferenceSettings(DEFAULT_INFERENCE_SETTINGS);
  await profile.read();
  expect(profile.state.getState().usesCloud).toBe(false);
  const own = {
    ...DEFAULT_INFERENCE_SETTINGS,
    type: 'openai',
    attachedCharId: 'isabella',
    samplerPresetId: null,
  } as const;
  await UserSettingsService.saveSetting(UserSettingKey.SAVED_INFERENCE_SETTINGS, [own]);
  await profile.read();
  expect(profile.state.getState().usesCloud).toBe(true);
  expect(shownPersona(profile.state.getState())).toEqual({
    name: '',
    desc: 'Sails',
    profileImg: 'file:///documents/users/mara.jpg',
  });
});

test('unsaved text is offered at the next visit', async () => {
  const alert = vi.spyOn(phone.alerts, 'show').mockResolvedValue(1);
  const first = new Profile();
  first.change({ desc: 'A long story' });
  await first.close();
  const second = new Profile();
  await second.open();
  expect(shownPersona(second.state.getState()).desc).toBe('A long story');
  await second.save();
  await second.close();
  await new Profile().open();
  expect(alert).toHaveBeenCalledOnce();
});

test('a picked picture is copied; a missing one shows an error, and nothing is saved', async () => {
  const alert = vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
  const pick = vi.spyOn(phone.images, 'pick');
  const uri = 'file:///caches/picked.v2/me.png';
  pick.mockResolvedValue({ cancelled: false, files: [{ name: 'me.png', uri, size: 2 }] });
  const profile = new Profile();
  await profile.selectPicture();
  profile.change({ name: 'Lost' });
  expect(await profile.save()).toBe(false);
  expect(alert).toHaveBeenCalledOnce();
  expect((await stored()).name).toBe('Mara');

  await phone.files.makeFolder('/caches/picked.v2');
  await phone.files.writeText(uri, 'me');
  expect(await profile.save()).toBe(true);
  const { profileImg } = await stored();
  expect(profileImg).toMatch(/^users\/[0-9a-f-]{36}\.png$/);
  expect(await phone.files.readText(`/documents/${profileImg}`)).toBe('me');

  profile.change({ profileImg: null });
  await profile.save();
  expect((await stored()).profileImg).toBe('');
  // Each backup would hold it.
  expect(await phone.files.list('/documents/users')).toEqual([]);
});

test('an impression is deleted only after a confirmation', async () => {
  const database = await Database.getInstance();
  for (const id of ['veyra', 'isabella', 'custom-99']) await database.insertOrUpdateImpression(id, `${id} writes`, 1);
  const impressions = new Impressions();
  await impressions.read();
  const ids = () => impressions.state.getState().characters.map(({ id }) => id);
  expect(ids()).toEqual(['veyra', 'isabella']);

  const alert = vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
  impressions.select('isabella');
  await impressions.reset();
  expect(ids()).toHaveLength(2);
  alert.mockResolvedValue(1);
  await impressions.reset();
  expect(ids()).toEqual(['veyra']);
  expect(await database.findImpressionByCharacterId('isabella')).toBeNull();
  expect(impressions.state.getState().selected).toBeNull();
});
