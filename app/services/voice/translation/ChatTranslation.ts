/*
 * Keeps the languages for translated chats in a store, where null means that translation is off.
 * Opening reads them from the user settings. Later changes pass through one private method, which
 * hands the new value and a saving callback to showAndStore. The pair selectors split a pair such
 * as "en-de" and replace only those two of the three languages.
 */
import { createStore } from 'zustand/vanilla';
import { showAndStore } from '../../settings/showAndStore.ts';
import { type TranslateLLMSettings, UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { tellError } from '../../utils/alerts.ts';

const { TRANSLATE_LLM_SETTINGS } = UserSettingKey;
const DEFAULT_LANGUAGES: TranslateLLMSettings = { fromLang: 'de', modelLang: 'en', toLang: 'de' };

/** The language pairs from the user to the model, and back. */
export const pairsOf = ({ fromLang, modelLang, toLang }: TranslateLLMSettings) => [
  `${fromLang}-${modelLang}`,
  `${modelLang}-${toLang}`,
];

/** The settings for translated chats. They apply to chats that are opened later. */
export class ChatTranslation {
  readonly state = createStore<{ languages: TranslateLLMSettings | null }>(() => ({ languages: null }));

  async open(): Promise<void> {
    try {
      this.state.setState({ languages: await UserSettingsService.getSetting(TRANSLATE_LLM_SETTINGS) });
    } catch (error) {
      tellError(error);
    }
  }

  toggle(isOn: boolean): Promise<boolean> {
    return this.change(isOn ? DEFAULT_LANGUAGES : null);
  }

  /** Also changes the other pair, because both contain the language of the model. */
  selectInputPair(pair: string): Promise<boolean> {
    const [fromLang = '', modelLang = ''] = pair.split('-');
    return this.changeLanguages({ fromLang, modelLang });
  }

  selectOutputPair(pair: string): Promise<boolean> {
    const [modelLang = '', toLang = ''] = pair.split('-');
    return this.changeLanguages({ modelLang, toLang });
  }

  /**
   * Merges into the languages in the store, so the third language survives. From de, en, de, the
   * output pair "en-fr" gives de, en, fr. While the store holds null there is nothing to merge
   * into: the result is false, and nothing is stored.
   */
  private async changeLanguages(changes: Partial<TranslateLLMSettings>): Promise<boolean> {
    const { languages } = this.state.getState();
    return languages !== null && this.change({ ...languages, ...changes });
  }

  private change(languages: TranslateLLMSettings | null): Promise<boolean> {
    return showAndStore(this.state, { languages }, () =>
      UserSettingsService.saveSetting(TRANSLATE_LLM_SETTINGS, languages),
    );
  }
}
