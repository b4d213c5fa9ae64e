/*
 * Holds the text of one setting's field together with its error, and saves the text once it can be
 * read. `change` shows the text at once and hands `storeText` to the writer, which later checks it
 * and either saves the value or shows the error.
 */
import { createStore } from 'zustand/vanilla';
import { tellError } from '../utils/alerts.ts';
import { LateWriter } from '../utils/LateWriter.ts';
import type { Reading } from './typedValues.ts';
import { USER_SETTING_DEFAULTS, type UserSettings } from './UserSettingKey.ts';
import { UserSettingsService } from './UserSettingsService.ts';

/** A setting that is edited in a text field, and stored shortly after the last change. */
export class TypedSetting<Key extends keyof UserSettings> {
  readonly state;
  private readonly writer = new LateWriter();

  constructor(
    private readonly key: Key,
    private readonly read: (text: string) => Reading<UserSettings[Key]>,
  ) {
    this.state = createStore<{ text: string; error?: string }>(() => ({ text: String(USER_SETTING_DEFAULTS[key]) }));
  }

  async load(): Promise<void> {
    this.state.setState({ text: String(await UserSettingsService.getSetting(this.key)), error: undefined });
  }

  change(text: string): void {
    this.state.setState({ text });
    this.writer.later(() => this.storeText());
  }

  private async storeText(): Promise<void> {
    // Takes the text from the state when it runs, so it gets the latest one rather than the one
    // that scheduled it.
    const result = this.read(this.state.getState().text);
    const error = 'error' in result ? result.error : undefined;
    this.state.setState({ error });
    // A wrong text stays on show while the last saved value stays stored.
    if ('value' in result) await UserSettingsService.saveSetting(this.key, result.value).catch(tellError);
  }
}
