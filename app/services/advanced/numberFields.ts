import type { SamplerPreset } from '../../models/User.ts';
import { UserSettingKey, type UserSettings } from '../settings/UserSettingKey.ts';
import { readDecimal, readWhole } from '../utils/numbers.ts';

export type SamplerValue = Exclude<keyof SamplerPreset, 'id' | 'name'>;
export type NumberFieldName = SamplerValue | 'nThreads' | 'nBatch' | 'layers' | 'imageSize';
export type FieldTexts = Record<NumberFieldName, string>;

type NumberKey = { [Key in keyof UserSettings]: UserSettings[Key] extends number ? Key : never }[keyof UserSettings];

export interface NumberField<Key extends NumberKey | null = NumberKey | null> {
  /** None for the number of threads, which is a preference of its own. */
  key: Key;
  /** What messages call it. */
  name: string;
  read: (text: string) => number;
  /** Smaller numbers are refused. */
  least?: number;
}

const decimal = (key: NumberKey, name: string, least?: number) => ({ key, name, least, read: readDecimal });
const whole = <Key extends NumberKey | null>(key: Key, name: string, least?: number): NumberField<Key> => ({
  key,
  name,
  least,
  read: readWhole,
});

/** The fifteen values of a sampler. */
export const SAMPLER_FIELDS: Record<SamplerValue, NumberField<NumberKey>> = {
  temp: decimal(UserSettingKey.TEMP_SETTING, 'Temperature', 0),
  dynamicTempRange: decimal(UserSettingKey.DYN_TEMP_RANGE_SETTING, 'Dynamic Temperature Range', 0),
  topP: decimal(UserSettingKey.TOP_P_SETTING, 'Top P', 0),
  topK: whole(UserSettingKey.TOP_K_SETTING, 'Top K', 1),
  minP: decimal(UserSettingKey.MIN_P_SETTING, 'Min P', 0),
  contextSize: whole(UserSettingKey.CONTEXT_LENGTH_SETTING, 'Context Length', 0),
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

export const NUMBER_FIELDS: Record<NumberFieldName, NumberField> = {
  ...SAMPLER_FIELDS,
  nThreads: whole(null, 'N Threads', 0),
  nBatch: whole(UserSettingKey.N_BATCH_SETTING, 'N Batch', 0),
  layers: whole(UserSettingKey.NGL, 'NGL'),
  imageSize: whole(UserSettingKey.IMG_RECOGNITION_DOWNSIZE, 'Image Recognition Downsize', 0),
};

export const NUMBER_FIELD_NAMES = Object.keys(NUMBER_FIELDS) as NumberFieldName[];
export const SAMPLER_VALUES = Object.keys(SAMPLER_FIELDS) as SamplerValue[];

/** What is wrong with a typed text, if anything. */
export function problemOf({ name, read, least = Number.NEGATIVE_INFINITY }: NumberField, text: string) {
  const number = read(text);
  if (Number.isNaN(number)) return `${name} must be a number`;
  return number < least ? `${name} must be greater than 0` : undefined;
}
