import type { SamplerPreset } from '../../models/User.ts';
import { USER_SETTING_DEFAULTS } from '../settings/UserSettingKey.ts';
import { type FieldTexts, problemOf, SAMPLER_FIELDS, SAMPLER_VALUES, type SamplerValue } from './numberFields.ts';

type Values = Pick<SamplerPreset, SamplerValue>;

const DEFAULTS = samplerValues((name) => USER_SETTING_DEFAULTS[SAMPLER_FIELDS[name].key]);

/** Never stored: only the user's own presets are. */
export const BUILT_IN_PRESETS: readonly SamplerPreset[] = [
  { ...DEFAULTS, id: 'precise', name: 'Precise', temp: 0.2, topP: 0.2, dynamicTempRange: 0, minP: 0 },
  { ...DEFAULTS, id: 'default', name: 'Default' },
  { ...DEFAULTS, id: 'creative', name: 'Creative', temp: 1.9, topP: 0.5 },
];

export const isOwnPreset = ({ id }: SamplerPreset) => id.startsWith('user-');

export function textsOfPreset(preset: SamplerPreset): Record<SamplerValue, string> {
  return Object.fromEntries(SAMPLER_VALUES.map((name) => [name, String(preset[name])])) as Record<SamplerValue, string>;
}

export function matchesPreset(preset: SamplerPreset, texts: FieldTexts): boolean {
  return SAMPLER_VALUES.every((name) => String(preset[name]) === texts[name]);
}

/** Nothing when a text among them is no value. */
export function presetFromTexts(name: string, texts: FieldTexts): SamplerPreset | undefined {
  if (SAMPLER_VALUES.some((value) => problemOf(SAMPLER_FIELDS[value], texts[value]))) return undefined;
  const values = samplerValues((value) => SAMPLER_FIELDS[value].read(texts[value]));
  return { id: `user-${Date.now()}`, name, ...values };
}

/** In the order in which presets are stored. */
export function samplerValues(read: (name: SamplerValue) => number): Values {
  return {
    temp: read('temp'),
    topP: read('topP'),
    contextSize: read('contextSize'),
    dryAllowedLength: read('dryAllowedLength'),
    dryBase: read('dryBase'),
    dryMultiplier: read('dryMultiplier'),
    dryPenaltyRange: read('dryPenaltyRange'),
    repetitionPenalty: read('repetitionPenalty'),
    repetitionPenaltyRange: read('repetitionPenaltyRange'),
    dynamicTempRange: read('dynamicTempRange'),
    maxResponseLength: read('maxResponseLength'),
    minP: read('minP'),
    topK: read('topK'),
    xtcProbability: read('xtcProbability'),
    xtcThreshold: read('xtcThreshold'),
  };
}
