import { createStore } from 'zustand/vanilla';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { tellError } from '../../utils/alerts.ts';
import { Held } from '../../utils/Held.ts';
import { Dictation } from './Dictation.ts';
import { OpusMTService } from './OpusMTService.ts';

const { TRANSLATE_LAST_SELECTED_MODEL } = UserSettingKey;

interface TextTranslationState {
  pair: string;
  input: string;
  translation: string;
  /** The pair changes: nothing can be written. */
  isLoading: boolean;
}

/** A text that the user writes or says, and its translation, which follows. */
export class TextTranslation {
  readonly state = createStore<TextTranslationState>(() => ({
    pair: 'en-de',
    input: '',
    translation: '',
    isLoading: true,
  }));
  readonly dictation = new Dictation((text) => this.write(text));
  private isOpen = false;
  private readonly translator = new Held<{ service: OpusMTService; dispose(): Promise<void> }>();

  async open(): Promise<void> {
    this.isOpen = true;
    try {
      await this.selectPair(await UserSettingsService.getSetting(TRANSLATE_LAST_SELECTED_MODEL));
    } catch (error) {
      tellError(error);
    }
  }

  write(input: string): void {
    this.state.setState({ input });
    this.translator.current?.service.translateNext(input, (translation) => this.state.setState({ translation }));
  }

  /** Begins anew, also with the pair that is chosen already. The newest choice counts. */
  async selectPair(pair: string): Promise<void> {
    // A download may end after the user has left.
    if (!this.isOpen) return;
    this.state.setState({ pair, input: '', translation: '', isLoading: true });
    const hearing = this.dictation.open(OpusMTService.getModelFromPair(pair).fromLang);
    try {
      if (!(await this.translator.replace(() => openTranslator(pair)))) return;
      await UserSettingsService.saveSetting(TRANSLATE_LAST_SELECTED_MODEL, pair);
    } catch (error) {
      tellError(error);
    }
    this.state.setState({ isLoading: false });
    await hearing;
  }

  /** Its model has come. What the user has written meanwhile stays. */
  async takePair(pair: string): Promise<void> {
    const { pair: shown, input } = this.state.getState();
    if (input && pair !== shown) return;
    await this.selectPair(pair);
    if (input) this.write(input);
  }

  swapLanguages(): Promise<void> {
    const [from, to] = this.state.getState().pair.split('-');
    return this.selectPair(`${to}-${from}`);
  }

  async close(): Promise<void> {
    this.isOpen = false;
    await Promise.all([this.translator.release(), this.dictation.close()]);
  }
}

async function openTranslator(pair: string) {
  if (!(await OpusMTService.isModelDownloaded(pair))) return undefined;
  const service = await OpusMTService.createInstance(pair);
  return { service, dispose: () => service.abandon() };
}
