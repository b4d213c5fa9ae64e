import { phone } from '../../../phone/ports/phone.ts';

/** Layouts of the character list. */
export enum CharacterSelectionScreenLayout {
  GRID = 'grid',
  SMALL_GRID = 'small-grid',
  SCROLL = 'scroll',
}

/** Small preferences that lie beside the settings, each under a key of its own. */
export class UserPreferences {
  static async getCharacterSelectionLayout(): Promise<CharacterSelectionScreenLayout> {
    const layout = (await phone.store.get('character-selection-layout')) ?? CharacterSelectionScreenLayout.GRID;
    return layout as CharacterSelectionScreenLayout;
  }

  static setCharacterSelectionLayout(layout: CharacterSelectionScreenLayout): Promise<void> {
    return phone.store.set('character-selection-layout', layout);
  }

  static getEnterKeyToSendMsg(): Promise<boolean> {
    return readFlag('enter-key-to-send-msg-setting', true);
  }

  static setEnterKeyToSendMsg(on: boolean): Promise<void> {
    return phone.store.set('enter-key-to-send-msg-setting', String(on));
  }

  /** 0 leaves the choice to the engine. */
  static async getNThreadsSetting(): Promise<number> {
    return Number.parseInt((await phone.store.get('n-threads-setting')) ?? '0', 10);
  }

  static setNThreadsSetting(threads: number): Promise<void> {
    return phone.store.set('n-threads-setting', String(threads));
  }

  static async getMirostatTauSetting(): Promise<number> {
    return Number.parseFloat((await phone.store.get('mirostat-tau-setting')) ?? '1.2');
  }

  static setMirostatTauSetting(tau: number): Promise<void> {
    return phone.store.set('mirostat-tau-setting', String(tau));
  }

  static async getMirostatEtaSetting(): Promise<number> {
    return Number.parseFloat((await phone.store.get('mirostat-eta-setting')) ?? '0.1');
  }

  static setMirostatEtaSetting(eta: number): Promise<void> {
    return phone.store.set('mirostat-eta-setting', String(eta));
  }

  static getShowPerformanceStatsSetting(): Promise<boolean> {
    return readFlag('show-performance-stats-setting', false);
  }

  static setShowPerformanceStatsSetting(on: boolean): Promise<void> {
    return phone.store.set('show-performance-stats-setting', String(on));
  }

  static async getDefaultCharIdSetting(): Promise<string> {
    return (await phone.store.get('default-char-id-setting')) ?? 'veyra';
  }

  static setDefaultCharIdSetting(characterId: string): Promise<void> {
    return phone.store.set('default-char-id-setting', characterId);
  }

  static getSmallAppIconsSetting(): Promise<boolean> {
    return readFlag('small-app-icons-setting', false);
  }

  static setSmallAppIconsSetting(on: boolean): Promise<void> {
    return phone.store.set('small-app-icons-setting', String(on));
  }

  static async getFavouriteCharacterIds(): Promise<string[]> {
    return JSON.parse((await phone.store.get('favourite-character-ids')) ?? '[]');
  }

  static setFavouriteCharacterIds(ids: string[]): Promise<void> {
    return phone.store.set('favourite-character-ids', JSON.stringify(ids));
  }

  static getUseLoraSetting(): Promise<boolean> {
    return readFlag('use-lora-setting', false);
  }

  static setUseLoraSetting(on: boolean): Promise<void> {
    return phone.store.set('use-lora-setting', String(on));
  }
}

async function readFlag(key: string, initial: boolean): Promise<boolean> {
  const text = await phone.store.get(key);
  return text === null ? initial : text === 'true';
}
