import type { SamplerPreset } from '../../models/User.ts';
import { USER_SETTING_DEFAULTS } from '../settings/UserSettingKey.ts';
import { SAMPLER_FIELDS, SAMPLER_VALUES, type SamplerValue } from './numberFields.ts';

type Values = Pick<SamplerPreset, SamplerValue>;
type Texts = Record<SamplerValue, string>;

const DEFAULTS = samplerValues((name) => USER_SETTING_DEFAULTS[SAMPLER_FIELDS[name].key]);

/** Never stored: only the user's own presets are. */
export const BUILT_IN_PRESETS: readonly SamplerPreset[] = [
  { ...DEFAULTS, id: 'precise', name: 'Precise', temp: 0.2, topP: 0.2, dynamicTempRange: 0, minP: 0 },
  { ...DEFAULTS, id: 'default', name: 'Default' },
  { ...DEFAULTS, id: 'creative', name: 'Creative', temp: 1.9, topP: 0.5 },
];

export const isOwnPreset = ({ id }: SamplerPreset) => id.startsWith('user-');

export function textsOfPreset(preset: SamplerPreset): Texts {
  return Object.fromEntries(SAMPLER_VALUES.map((name) => [name, String(preset[name])])) as Texts;
}

export function matchesPreset(preset: SamplerPreset, texts: Texts): boolean {
  return SAMPLER_VALUES.every((name) => String(preset[name]) === texts[name]);
}

/** Nothing when a text among them is no value. */
export function presetFromTexts(name: string, texts: Texts): SamplerPreset | undefined {
  const values = samplerValues((value) => {
    const reading = SAMPLER_FIELDS[value].read(texts[value]);
    return 'value' in reading ? reading.value : Number.NaN;
  });
  if (Object.values(values).some(Number.isNaN)) return undefined;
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
