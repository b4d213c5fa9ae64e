import type { SamplerPreset } from '../../models/User.ts';
import { type PreferenceField, type SettingField, textField } from '../settings/SettingsForm.ts';
import { namedNumber } from '../settings/typedValues.ts';
import { UserPreferences } from '../settings/UserPreferences.ts';
import { UserSettingKey, type UserSettings } from '../settings/UserSettingKey.ts';
import { readDecimal, readWhole } from '../utils/numbers.ts';

export type SamplerValue = Exclude<keyof SamplerPreset, 'id' | 'name'>;

type NumberKey = { [Key in keyof UserSettings]: UserSettings[Key] extends number ? Key : never }[keyof UserSettings];
type NumberField = SettingField<NumberKey, string>;

/** `name` is what messages call it. */
const decimal = (key: NumberKey, name: string, least?: number): NumberField =>
  textField(key, namedNumber(name, readDecimal, least));
const whole = (key: NumberKey, name: string, least?: number): NumberField =>
  textField(key, namedNumber(name, readWhole, least));

const threads: PreferenceField<number, string> = {
  initial: 0,
  load: () => UserPreferences.getNThreadsSetting(),
  store: (count) => UserPreferences.setNThreadsSetting(count),
  show: String,
  read: namedNumber('N Threads', readWhole, 0),
};

/** The fifteen values of a sampler. */
export const SAMPLER_FIELDS: Record<SamplerValue, NumberField> = {
  temp: decimal(UserSettingKey.TEMP_SETTING, 'Temperature', 0),
  dynamicTempRange: decimal(UserSettingKey.DYN_TEMP_RANGE_SETTING, 'Dynamic Temperature Range', 0),
  topP: decimal(UserSettingKey.TOP_P_SETTING, 'Top P', 0),
  topK: whole(UserSettingKey.TOP_K_SETTING, 'Top K', 1),
  minP: decimal(UserSettingKey.MIN_P_SETTING, 'Min P', 0),
  contextSize: whole(UserSettingKey.CONTEXT_LENGTH_SETTING, 'Context Length', 1),
  maxResponseLength: whole(UserSettingKey.MAX_RESPONSE_LENGTH, 'Max Response Length'),
  xtcProbability: decimal(UserSettingKey.XTC_PROBABILITY, 'XTC Probability'),
  xtcThreshold: decimal(UserSettingKey.XTC_THRESHOLD, 'XTC Threshold'),
  repetitionPenalty: decimal(UserSettingKey.REPETITION_PENALTY, 'Repetition Penalty', 0),
  dryMultiplier: decimal(UserSettingKey.DRY_MULTIPLIER, 'Dry Multiplier', 0),
  dryBase: decimal(UserSettingKey.DRY_BASE, 'Dry Base', 0),
  dryAllowedLength: whole(UserSettingKey.DRY_ALLOWED_LENGTH, 'Dry Allowed Length', 0),
  repetitionPenaltyRange: whole(UserSettingKey.REPETITION_PENALTY_RANGE, 'Repetition Penalty Range', 0),
  dryPenaltyRange: whole(UserSettingKey.DRY_PENALTY_RANGE, 'Dry Penalty Range', 0),
};

export const NUMBER_FIELDS = {
  ...SAMPLER_FIELDS,
  nThreads: threads,
  nBatch: whole(UserSettingKey.N_BATCH_SETTING, 'N Batch', 0),
  layers: whole(UserSettingKey.NGL, 'NGL'),
  imageSize: whole(UserSettingKey.IMG_RECOGNITION_DOWNSIZE, 'Image Recognition Downsize', 0),
};
export type NumberFieldName = keyof typeof NUMBER_FIELDS;

export const SAMPLER_VALUES = Object.keys(SAMPLER_FIELDS) as SamplerValue[];
