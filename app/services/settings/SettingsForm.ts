import { createStore, type StoreApi } from 'zustand/vanilla';
import { tellError, tellInvalidSettings } from '../utils/alerts.ts';
import { DebouncedWriter } from '../utils/DebouncedWriter.ts';
import { debounce } from '../utils/values.ts';
import type { Reading } from './typedValues.ts';
import { USER_SETTING_DEFAULTS, type UserSettings } from './UserSettingKey.ts';
import { UserSettingsService } from './UserSettingsService.ts';

const CHECK_AFTER_MS = 500;

interface Control<Stored, Shown> {
  /** What the control holds for a stored value. */
  show(stored: Stored): Shown;
  /** What is stored for that. */
  read(shown: Shown): Reading<Stored>;
}

/** One of the settings. */
export interface SettingField<Key extends keyof UserSettings = keyof UserSettings, Shown = unknown>
  extends Control<UserSettings[Key], Shown> {
  key: Key;
}

/** A preference, which is stored beside the settings. */
export interface PreferenceField<Stored = unknown, Shown = unknown> extends Control<Stored, Shown> {
  initial: Stored;
  load(): Promise<Stored>;
  store(value: Stored): Promise<void>;
}

type Fields = Readonly<Record<string, SettingField | PreferenceField>>;

export type FormValues<Form extends Fields> = { [Name in keyof Form]: ReturnType<Form[Name]['show']> };

interface FormState<Form extends Fields> {
  /** The stored values are here, or can't be read. */
  isLoaded: boolean;
  values: FormValues<Form>;
  /** What is wrong with a value. */
  errors: Partial<Record<keyof Form, string>>;
}

interface Options<Form extends Fields> {
  /** Changes are stored a moment after the last one, except for wrong texts. */
  storesTyping?: boolean;
  /** Otherwise only leaving marks what is wrong. */
  checksTyping?: boolean;
  /** After changes were stored because the screen was left. */
  onStored?: (changed: readonly (keyof Form)[]) => Promise<void>;
}

/** For a text field. */
export const textField = <Key extends keyof UserSettings>(
  key: Key,
  read: (text: string) => Reading<UserSettings[Key]>,
): SettingField<Key, string> => ({ key, show: (stored) => String(stored ?? ''), read });

/** For a switch or a choice. */
export const choiceField = <Key extends keyof UserSettings>(key: Key): SettingField<Key, UserSettings[Key]> => ({
  key,
  ...asStored(),
});

/** The same for a preference. */
export const preferenceField = <Stored>(
  initial: Stored,
  load: () => Promise<Stored>,
  store: (value: Stored) => Promise<void>,
): PreferenceField<Stored, Stored> => ({ initial, load, store, ...asStored() });

const asStored = <Stored>(): Control<Stored, Stored> => ({
  show: (stored) => stored,
  read: (value) => ({ value }),
});

/** The settings of a screen. Changes are stored when it is left, or at once with `changeNow`. */
export class SettingsForm<Form extends Fields> {
  readonly state: StoreApi<FormState<Form>>;
  /** What is known to be stored, as the controls show it. */
  private stored: Partial<FormValues<Form>> = {};
  /** What the user has changed, which no stored value replaces. */
  private changes: Partial<FormValues<Form>> = {};
  private readonly writer = new DebouncedWriter();
  private readonly checkSoon = debounce(() => this.validateSettings(), CHECK_AFTER_MS);

  constructor(
    private readonly fields: Form,
    private readonly options: Options<Form> = {},
  ) {
    const initial = Object.entries(fields).map(([name, field]) => {
      const stored = 'key' in field ? USER_SETTING_DEFAULTS[field.key] : field.initial;
      return [name, field.show(stored as never)];
    });
    this.state = createStore<FormState<Form>>(() => ({
      isLoaded: false,
      values: Object.fromEntries(initial),
      errors: {},
    }));
  }

  get values(): FormValues<Form> {
    return this.state.getState().values;
  }

  async load(): Promise<void> {
    // What was typed before is already stored, or invalid.
    if (this.options.storesTyping) this.changes = {};
    try {
      this.stored = await this.readStored();
      this.show({ ...this.stored, ...this.changes });
    } catch (error) {
      tellError(error);
    }
    this.state.setState({ isLoaded: true, errors: {} });
  }

  change(changes: Partial<FormValues<Form>>): void {
    this.changes = { ...this.changes, ...changes };
    this.show(changes);
    if (this.options.storesTyping) this.writer.schedule(() => this.storeTexts());
  }

  /** Stored at once. What can't be stored goes back, unless it has been changed again. */
  async changeNow<Name extends keyof Form>(name: Name, value: FormValues<Form>[Name]): Promise<boolean> {
    const before = this.values[name];
    this.change({ [name]: value } as Partial<FormValues<Form>>);
    try {
      await this.store(name);
      return true;
    } catch (error) {
      const { [name]: last = before } = this.stored;
      if (this.values[name] === value) this.change({ [name]: last } as Partial<FormValues<Form>>);
      tellError(error);
      return false;
    }
  }

  /** True when every field holds what it can take. */
  validateSettings(): boolean {
    const found = Object.entries(this.fields).flatMap(([name, field]) => {
      const reading = field.read(this.values[name]);
      return 'error' in reading ? [[name, reading.error]] : [];
    });
    this.state.setState({ errors: Object.fromEntries(found) });
    return found.length === 0;
  }

  /** Stores the changes, if all values are valid. */
  keep(): boolean {
    if (!this.validateSettings()) return false;
    this.storeChanges().catch((error) => tellError(error));
    return true;
  }

  /** For every removal of the screen, before it happens. False: it stays, and the user is told. */
  leave(): boolean {
    if (this.keep()) return true;
    tellInvalidSettings();
    return false;
  }

  protected show(values: Partial<FormValues<Form>>): void {
    this.state.setState({ values: { ...this.values, ...values } });
    if (this.options.checksTyping ?? true) this.checkSoon();
  }

  /** Stores what a field shows. */
  protected async store(name: keyof Form): Promise<void> {
    const field = this.fields[name] as Form[keyof Form];
    const shown = this.values[name];
    const reading = field.read(shown);
    if ('error' in reading) return;
    if ('key' in field) await UserSettingsService.saveSetting(field.key, reading.value as never);
    else await field.store(reading.value);
    this.stored = { ...this.stored, [name]: shown };
  }

  private async storeTexts(): Promise<void> {
    this.validateSettings();
    await this.storeChanges().catch((error) => tellError(error));
  }

  private async storeChanges(): Promise<void> {
    const names: (keyof Form)[] = Object.keys(this.changes);
    const changed = names.filter((name) => this.changes[name] !== this.stored[name]);
    await Promise.all(changed.map((name) => this.store(name)));
    if (changed.length) await this.options.onStored?.(changed);
  }

  protected async readStored(): Promise<FormValues<Form>> {
    const fields = Object.entries(this.fields);
    const keys = fields.flatMap(([, field]) => ('key' in field ? field.key : []));
    const settings = UserSettingsService.getMultipleSettings(keys);
    const shown = fields.map(async ([name, field]) => {
      const stored = 'key' in field ? (await settings)[field.key] : await field.load();
      return [name, field.show(stored as never)];
    });
    return Object.fromEntries(await Promise.all(shown));
  }
}
