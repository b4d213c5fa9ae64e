import type { SamplerPreset } from '../../../models/User.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';

/** The sampler values that hold where no preset is chosen. */
export async function getSamplerSettings(): Promise<SamplerPreset> {
  const settings = await UserSettingsService.getMultipleSettings([
    UserSettingKey.TEMP_SETTING,
    UserSettingKey.DYN_TEMP_RANGE_SETTING,
    UserSettingKey.TOP_P_SETTING,
    UserSettingKey.TOP_K_SETTING,
    UserSettingKey.MIN_P_SETTING,
    UserSettingKey.CONTEXT_LENGTH_SETTING,
    UserSettingKey.MAX_RESPONSE_LENGTH,
    UserSettingKey.XTC_PROBABILITY,
    UserSettingKey.XTC_THRESHOLD,
    UserSettingKey.REPETITION_PENALTY,
    UserSettingKey.DRY_MULTIPLIER,
    UserSettingKey.DRY_BASE,
    UserSettingKey.DRY_ALLOWED_LENGTH,
    UserSettingKey.REPETITION_PENALTY_RANGE,
    UserSettingKey.DRY_PENALTY_RANGE,
  ]);
  return {
    id: 'global',
    name: 'Global settings',
    temp: settings[UserSettingKey.TEMP_SETTING],
    dynamicTempRange: settings[UserSettingKey.DYN_TEMP_RANGE_SETTING],
    topP: settings[UserSettingKey.TOP_P_SETTING],
    topK: settings[UserSettingKey.TOP_K_SETTING],
    minP: settings[UserSettingKey.MIN_P_SETTING],
    contextSize: settings[UserSettingKey.CONTEXT_LENGTH_SETTING],
    maxResponseLength: settings[UserSettingKey.MAX_RESPONSE_LENGTH],
    xtcProbability: settings[UserSettingKey.XTC_PROBABILITY],
    xtcThreshold: settings[UserSettingKey.XTC_THRESHOLD],
    repetitionPenalty: settings[UserSettingKey.REPETITION_PENALTY],
    dryMultiplier: settings[UserSettingKey.DRY_MULTIPLIER],
    dryBase: settings[UserSettingKey.DRY_BASE],
    dryAllowedLength: settings[UserSettingKey.DRY_ALLOWED_LENGTH],
    repetitionPenaltyRange: settings[UserSettingKey.REPETITION_PENALTY_RANGE],
    dryPenaltyRange: settings[UserSettingKey.DRY_PENALTY_RANGE],
  };
}
