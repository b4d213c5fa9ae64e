/*
 * Builds a preset from the user's own settings: it reads the keys listed in `SAMPLER_FIELDS` in
 * one request, then gives `samplerValues` a lookup from field name to stored value.
 */
import type { SamplerPreset } from '../../../models/User.ts';
import { SAMPLER_FIELDS } from '../../advanced/numberFields.ts';
import { samplerValues } from '../../advanced/samplerPresets.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';

/** The sampler values for chats without a preset. */
export async function getSamplerSettings(): Promise<SamplerPreset> {
  const settings = await UserSettingsService.getMultipleSettings(Object.values(SAMPLER_FIELDS).map(({ key }) => key));
  return { id: 'global', name: 'Global settings', ...samplerValues((name) => settings[SAMPLER_FIELDS[name].key]) };
}
