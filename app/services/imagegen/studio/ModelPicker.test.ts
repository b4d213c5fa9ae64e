/*
 * Checks which models a ModelPicker offers, how its filters carry over to a new picker, and which
 * model it names after a deletion. A picker reads settings only in load(), so a changed setting is
 * tested with a freshly loaded one. The picker's list is not yet narrowed by search, kinds and
 * tags, so the ids are compared after filterModels has run over its state. The settings are
 * removed after each test, because a leftover would change the next one's counts.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { APP_DATA_PATH } from '../../../config/folders.ts';
import { SDBaseType, type SDModel } from '../../../models/SDModels.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { ModelPicker } from './ModelPicker.ts';
import { filterModels, type ModelFilters } from './modelFilters.ts';

const alerts = vi.spyOn(phone.alerts, 'show');
const { SHOW_NSFW, SD_SAVED_MODELS, SD_SAVED_TYPE_FILTER, SD_SAVED_TAG_FILTER } = UserSettingKey;

afterEach(async () => {
  for (const key of [SHOW_NSFW, SD_SAVED_MODELS, SD_SAVED_TYPE_FILTER, SD_SAVED_TAG_FILTER])
    await UserSettingsService.removeSetting(key);
});

async function load(): Promise<ModelPicker> {
  const picker = new ModelPicker();
  await picker.load();
  return picker;
}
/**
 * `filters` override those of the picker for this one call and are not stored. A list that is
 * still null counts as empty.
 */
const shown = (picker: ModelPicker, filters: Partial<ModelFilters> = {}) => {
  const state = picker.state.getState();
  return filterModels(state.models ?? [], { ...state, ...filters }).map(({ id }) => id);
};

test('adult models are listed only if enabled, and models for other platforms never', async () => {
  expect(shown(await load())).toHaveLength(23);
  await UserSettingsService.saveSetting(SHOW_NSFW, true);
  expect(shown(await load())).toHaveLength(41);
});

test('filters', async () => {
  await phone.files.makeFolder(`${APP_DATA_PATH}/sd/sd1.5-qnn2.32-htp`);
  const picker = await load();
  const cloud = ['FLUX.1-dev', 'BrainDance', 'CyberRealisticXL', 'iniverse'];
  expect(shown(picker, { kinds: ['downloaded'], tags: ['pixar'] })).toEqual([...cloud, 'sd1.5-qnn2.32-htp']);
  expect(shown(picker, { kinds: ['cloud'], tags: ['flux', 'sdxl'] })).toEqual(['FLUX.1-dev', 'CyberRealisticXL']);
  const npu = 'realisticvisionhyper-qnn2.37-htp';
  expect(shown(picker, { search: 'VISION', kinds: ['npu'] })).toEqual([npu]);
  const nowhere = { name: 'x', tags: ['a'], type: SDBaseType.SDXL_BASE } as SDModel;
  expect(filterModels([nowhere], { search: '', kinds: ['cpu'], tags: [] })).toEqual([nowhere]);
  picker.toggleKind('cpu');
  picker.toggleTag('anime');
  // The toggles save without being awaited, so a new picker may still read the old filters. Hence
  // the repeated loading until both lists agree.
  await vi.waitFor(async () => expect(shown(await load())).toEqual(shown(picker)));
  expect((await load()).state.getState()).toMatchObject({ kinds: ['cpu'], tags: ['anime'] });
});

test('another model is selected after the selected one was deleted', async () => {
  const own = (id: string) => ({ id, type: SDBaseType.SD_WEBUI, name: id, tags: ['api'] }) as SDModel;
  await UserSettingsService.saveSetting(SD_SAVED_MODELS, [own('one'), own('two')]);
  const picker = await load();
  // Button 0 declines, so nothing may be deleted. Button 1 confirms both later deletions.
  alerts.mockResolvedValueOnce(0);
  expect(await picker.delete(own('one'))).toBeUndefined();
  alerts.mockResolvedValue(1);
  expect(await picker.delete(own('one'))).toMatchObject({ id: 'two' });
  // No model of the user is left, so the first built-in one is next.
  expect(await picker.delete(own('two'))).toMatchObject({ id: 'sd1_5-mnn' });
  expect(shown(picker)).toHaveLength(23);
});
