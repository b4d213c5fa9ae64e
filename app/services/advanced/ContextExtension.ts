/*
 * Keeps the two values of group attention as texts and stores them as whole numbers. They are not
 * checked while being typed. Once they are stored, the language model's caches are cleared.
 */
import { SettingsForm, textField } from '../settings/SettingsForm.ts';
import type { Reading } from '../settings/typedValues.ts';
import { UserService } from '../settings/UserService.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { readWhole } from '../utils/numbers.ts';

/**
 * The numbers are texts, as the form's fields n and w hold them.
 */
export const EXTENSION_PRESETS = [
  { name: 'x2', n: '2', w: '512' },
  { name: 'x4', n: '4', w: '512' },
  { name: 'x8', n: '8', w: '1024' },
  { name: 'x16', n: '16', w: '1024' },
] as const;

/**
 * A NaN from readWhole marks a text that is no whole number and becomes the error; '512' gives the
 * value 512.
 */
function readGroupValue(text: string): Reading<number> {
  const value = readWhole(text);
  return Number.isNaN(value) ? { error: 'Invalid Group Attention values' } : { value };
}

/** The factor and the width of the groups. */
const FIELDS = {
  n: textField(UserSettingKey.G_ATTN_N, readGroupValue),
  w: textField(UserSettingKey.G_ATTN_W, readGroupValue),
};

/** How far the engine stretches its context. */
export class ContextExtension extends SettingsForm<typeof FIELDS> {
  constructor() {
    super(FIELDS, { checksTyping: false, onStored: () => UserService.clearLLMCaches() });
  }
}
