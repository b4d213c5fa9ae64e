/*
 * Keeps small preferences as texts in the phone's store, each under its own key, and supplies a
 * default where nothing is stored. Getters turn the text back into a flag, a number, a list or a
 * layout. Setters go through `store`, which writes the text and then announces the key. Nothing is
 * cached here, so a getter reads the store anew on each call.
 */
import { phone } from '../../../phone/ports/phone.ts';
import { EVENT_SETTING_CHANGED } from '../../config/channels.ts';
import { deviceEvents } from '../deviceEvents.ts';

/** Layouts of the character list. */
export enum CharacterSelectionScreenLayout {
  /**
   * These texts are stored too, so a changed one would no longer match what a device already
   * holds.
   */
  GRID = 'grid',
  SMALL_GRID = 'small-grid',
  SCROLL = 'scroll',
}

/** The values are the keys of stored preferences and must never change. */
export enum PreferenceKey {
  CHARACTER_LAYOUT = 'character-selection-layout',
  ENTER_KEY_SENDS = 'enter-key-to-send-msg-setting',
  N_THREADS = 'n-threads-setting',
  MIROSTAT_TAU = 'mirostat-tau-setting',
  MIROSTAT_ETA = 'mirostat-eta-setting',
  PERFORMANCE_STATS = 'show-performance-stats-setting',
  DEFAULT_CHARACTER = 'default-char-id-setting',
  SMALL_APP_ICONS = 'small-app-icons-setting',
  FAVOURITE_CHARACTERS = 'favourite-character-ids',
  USE_LORA = 'use-lora-setting',
}

/** Preferences that aren't part of `UserSettings`. */
export class UserPreferences {
  /**
   * Some of these methods are handed to `preferenceField` as plain functions, so they must not use
   * `this`.
   */
  static async getCharacterSelectionLayout(): Promise<CharacterSelectionScreenLayout> {
    const layout = (await phone.store.get(PreferenceKey.CHARACTER_LAYOUT)) ?? CharacterSelectionScreenLayout.GRID;
    // The cast checks nothing: the stored text comes back as it is.
    return layout as CharacterSelectionScreenLayout;
  }

  static setCharacterSelectionLayout(layout: CharacterSelectionScreenLayout): Promise<void> {
    return store(PreferenceKey.CHARACTER_LAYOUT, layout);
  }

  static getEnterKeyToSendMsg(): Promise<boolean> {
    return readFlag(PreferenceKey.ENTER_KEY_SENDS, true);
  }

  static setEnterKeyToSendMsg(on: boolean): Promise<void> {
    return store(PreferenceKey.ENTER_KEY_SENDS, String(on));
  }

  /** 0: the engine decides. */
  static async getNThreadsSetting(): Promise<number> {
    // A count of 4 is stored as '4' and comes back as 4. A fraction is cut off, so '4.5' would
    // also give 4.
    return Number.parseInt((await phone.store.get(PreferenceKey.N_THREADS)) ?? '0', 10);
  }

  static setNThreadsSetting(threads: number): Promise<void> {
    return store(PreferenceKey.N_THREADS, String(threads));
  }

  static async getMirostatTauSetting(): Promise<number> {
    return Number.parseFloat((await phone.store.get(PreferenceKey.MIROSTAT_TAU)) ?? '1.2');
  }

  static setMirostatTauSetting(tau: number): Promise<void> {
    return store(PreferenceKey.MIROSTAT_TAU, String(tau));
  }

  static async getMirostatEtaSetting(): Promise<number> {
    return Number.parseFloat((await phone.store.get(PreferenceKey.MIROSTAT_ETA)) ?? '0.1');
  }

  static setMirostatEtaSetting(eta: number): Promise<void> {
    return store(PreferenceKey.MIROSTAT_ETA, String(eta));
  }

  static getShowPerformanceStatsSetting(): Promise<boolean> {
    return readFlag(PreferenceKey.PERFORMANCE_STATS, false);
  }

  static setShowPerformanceStatsSetting(on: boolean): Promise<void> {
    return store(PreferenceKey.PERFORMANCE_STATS, String(on));
  }

  static async getDefaultCharIdSetting(): Promise<string> {
    return (await phone.store.get(PreferenceKey.DEFAULT_CHARACTER)) ?? 'veyra';
  }

  static setDefaultCharIdSetting(characterId: string): Promise<void> {
    return store(PreferenceKey.DEFAULT_CHARACTER, characterId);
  }

  static getSmallAppIconsSetting(): Promise<boolean> {
    return readFlag(PreferenceKey.SMALL_APP_ICONS, false);
  }

  static setSmallAppIconsSetting(on: boolean): Promise<void> {
    return store(PreferenceKey.SMALL_APP_ICONS, String(on));
  }

  static async getFavouriteCharacterIds(): Promise<string[]> {
    // Parsed anew on each call, so a caller may change the list without touching what is stored.
    return JSON.parse((await phone.store.get(PreferenceKey.FAVOURITE_CHARACTERS)) ?? '[]');
  }

  static setFavouriteCharacterIds(ids: string[]): Promise<void> {
    return store(PreferenceKey.FAVOURITE_CHARACTERS, JSON.stringify(ids));
  }

  static getUseLoraSetting(): Promise<boolean> {
    return readFlag(PreferenceKey.USE_LORA, false);
  }

  static setUseLoraSetting(on: boolean): Promise<void> {
    return store(PreferenceKey.USE_LORA, String(on));
  }
}

async function readFlag(key: string, initial: boolean): Promise<boolean> {
  const text = await phone.store.get(key);
  // The default stands in for a missing entry alone. Any text other than 'true' is false, so 'yes'
  // gives false even where the default is true.
  return text === null ? initial : text === 'true';
}

async function store(key: PreferenceKey, text: string): Promise<void> {
  await phone.store.set(key, text);
  // Sent after the write, so a listener that reads the preference finds the new value. If the
  // write fails, nothing is sent and the error reaches the caller.
  deviceEvents.emit(EVENT_SETTING_CHANGED, key);
}
