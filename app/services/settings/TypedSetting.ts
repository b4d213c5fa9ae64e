import { createStore } from 'zustand/vanilla';
import { tellError } from '../utils/alerts.ts';
import { readDecimal, readWhole } from '../utils/numbers.ts';
import { debounce } from '../utils/values.ts';
import { USER_SETTING_DEFAULTS, type UserSettings } from './UserSettingKey.ts';
import { UserSettingsService } from './UserSettingsService.ts';

const STORED_AFTER_MS = 500;

/** What a typed text stands for, or what is wrong with it. */
type Read<Value> = (text: string) => { value: Value } | { error: string };

export const asTyped: Read<string> = (text) => ({ value: text });

export const wholeNumber =
  (least: number): Read<number> =>
  (text) => {
    const value = readWhole(text);
    if (Number.isNaN(value)) return { error: 'Invalid number' };
    return value < least ? { error: `Must be at least ${least}` } : { value };
  };

export const fraction: Read<number> = (text) => {
  const value = readDecimal(text);
  if (Number.isNaN(value)) return { error: 'Invalid number' };
  return value < 0 || value > 1 ? { error: 'Must be between 0 and 1' } : { value };
};

/** A setting in a text field. It is stored a moment after the last change. */
export class TypedSetting<Key extends keyof UserSettings> {
  readonly state;
  private readonly store = debounce(() => void this.storeText(), STORED_AFTER_MS);

  constructor(
    private readonly key: Key,
    private readonly read: Read<UserSettings[Key]>,
  ) {
    this.state = createStore<{ text: string; error?: string }>(() => ({ text: String(USER_SETTING_DEFAULTS[key]) }));
  }

  async load(): Promise<void> {
    this.state.setState({ text: String(await UserSettingsService.getSetting(this.key)) });
  }

  change(text: string): void {
    this.state.setState({ text });
    this.store();
  }

  private async storeText(): Promise<void> {
    const result = this.read(this.state.getState().text);
    const error = 'error' in result ? result.error : undefined;
    this.state.setState({ error });
    if ('value' in result) await UserSettingsService.saveSetting(this.key, result.value).catch(tellError);
  }
}
