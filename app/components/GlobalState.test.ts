import { beforeEach, expect, test } from 'vitest';
import { phone } from '../../phone/ports/phone.ts';
import { UserSettingsService } from '../services/settings/UserSettingsService.ts';
import { readGlobalState } from './GlobalState.tsx';

const folder = '/documents/app-data/wallpaper';

beforeEach(async () => {
  await phone.files.makeFolder(folder);
  await phone.files.writeText(`${folder}/b.jpg`, 'b');
  await phone.files.writeText(`${folder}/a.jpg`, 'a');
});

test('the wallpaper needs its mini-app, and a missing folder is no error', async () => {
  expect((await readGlobalState()).wallpaper).toBeUndefined();
  await UserSettingsService.saveEnabledApps(['WallpaperAppScreen']);
  expect((await readGlobalState()).wallpaper).toBe(`file://${folder}/a.jpg`);
  await phone.files.delete(folder);
  expect((await readGlobalState()).wallpaper).toBeUndefined();
});

test('stored settings are used, and unknown layouts are replaced by the grid', async () => {
  await phone.store.setMany({ 'character-selection-layout': 'small-grid', 'ui-language': 'es' });
  expect(await readGlobalState()).toMatchObject({
    uiLanguage: 'es',
    characterSelectionScreenLayoutSettings: { layout: 'small-grid', gridHeight: 125 },
  });
  await phone.store.set('character-selection-layout', 'round');
  expect((await readGlobalState()).characterSelectionScreenLayoutSettings.layout).toBe('grid');
});
