/*
 * Keeps a text and its translation in one store and restarts the translator whenever the language
 * pair changes. Typed and dictated words both end in `write`, which shows and saves the input and
 * passes it to the current translator. Opening, selecting a pair and swapping all go through
 * `start`, which replaces the translator and opens dictation in the source language. `open` has to
 * be called first, because `start` does nothing without the subscription that `open` sets and
 * `close` clears.
 */
import { createStore } from 'zustand/vanilla';
import { AVAILABLE_LANGUAGES } from '../../../models/languages.ts';
import { USER_SETTING_DEFAULTS, UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { tellError } from '../../utils/alerts.ts';
import { LatestResource } from '../../utils/LatestResource.ts';
import { PersistentText } from '../../utils/PersistentText.ts';
import { Dictation } from './Dictation.ts';
import { OpusMTService } from './OpusMTService.ts';
import { pairModels } from './PairModels.ts';

const { TRANSLATE_LAST_SELECTED_MODEL } = UserSettingKey;
const FIRST_PAIR = USER_SETTING_DEFAULTS[TRANSLATE_LAST_SELECTED_MODEL];

interface TextTranslationState {
  pair: string;
  input: string;
  translation: string;
  /** The language pair is being changed. Until then the text is read-only. */
  isLoading: boolean;
}

/** A text that the user types or dictates, and its translation, which is updated automatically. */
export class TextTranslation {
  readonly state = createStore<TextTranslationState>(() => ({
    pair: FIRST_PAIR,
    input: '',
    translation: '',
    isLoading: true,
  }));
  readonly dictation = new Dictation((words) => this.writeSpoken(words));
  private readonly savedText = new PersistentText('translator_text');
  private readonly translator = new LatestResource<{ service: OpusMTService; dispose(): Promise<void> }>();
  /** The text to which the current translation belongs. */
  private translated = '';
  private stopFollowing: (() => void) | undefined;
  /** The input after the last dictation, and what stood before the dictated words. */
  private dictated = { input: '', before: '' };

  async open(): Promise<void> {
    // The model of the selected pair may be downloaded or deleted elsewhere.
    this.stopFollowing = pairModels.state.subscribe(({ downloadedPairs: now }, { downloadedPairs: before }) => {
      const { pair } = this.state.getState();
      // Restarts only if the selected pair itself entered or left the list. With "en-de" selected,
      // a download of "en-fr" changes nothing. While one of the lists is still unset there is
      // nothing to compare.
      if (now && before && now.includes(pair) !== before.includes(pair)) void this.selectPair(pair);
    });
    try {
      this.state.setState({ input: await this.savedText.read() });
      const pair = await UserSettingsService.getSetting(TRANSLATE_LAST_SELECTED_MODEL);
      await this.selectPair(isKnown(pair) ? pair : FIRST_PAIR);
    } catch (error) {
      tellError(error);
    }
  }

  write(input: string): void {
    this.state.setState({ input });
    this.savedText.save(input);
    // Without a translator the input is still shown and saved, and the old translation stays. The
    // callback notes the input it was called for, so that `swapLanguages` can tell whether the
    // translation is up to date.
    this.translator.current?.service.translateNext(input, (translation) => {
      this.translated = input;
      this.state.setState({ translation });
    });
  }

  /** Replaces only dictated words. They follow what was typed or pasted. */
  private writeSpoken(words: string): void {
    const { input } = this.state.getState();
    // If the input is still what the last dictation produced, the new words replace the old ones:
    // "Hello" with "good" gives "Hello good", and then "good morning" gives "Hello good morning".
    // After any other edit the whole input counts as typed text and is kept.
    const before = input === this.dictated.input ? this.dictated.before : input;
    const gap = /\S$/.test(before) ? ' ' : '';
    this.dictated = { input: before + gap + words, before };
    this.write(this.dictated.input);
  }

  /** Starts again with this pair, even if it is selected already. */
  selectPair(pair: string): Promise<void> {
    return this.start(pair, this.state.getState().input, '');
  }

  /** Swaps text and translation. */
  swapLanguages(): Promise<void> {
    const { pair, input, translation } = this.state.getState();
    const [from, to] = pair.split('-');
    // A translation of an older input must not become the new text. In that case only the
    // languages are swapped, and the input is translated again in the other direction.
    const isComplete = translation !== '' && this.translated === input;
    return this.start(`${to}-${from}`, ...(isComplete ? ([translation, input] as const) : ([input, ''] as const)));
  }

  async close(): Promise<void> {
    this.stopFollowing?.();
    // Cleared before the first `await`, so that an `open` that is still reading settings can't
    // start a new translator afterwards.
    this.stopFollowing = undefined;
    await Promise.all([this.translator.release(), this.dictation.close(), this.savedText.flush()]);
  }

  private async start(pair: string, input: string, translation: string): Promise<void> {
    if (!this.stopFollowing) return;
    this.state.setState({ pair, input, translation, isLoading: true });
    this.translated = input;
    this.savedText.save(input);
    // Not awaited yet, so that dictation and the translator get ready at the same time.
    const dictationReady = this.dictation.open(OpusMTService.getModelFromPair(pair).fromLang);
    try {
      if (!(await this.translator.replace(() => openTranslator(pair)))) return;
      await UserSettingsService.saveSetting(TRANSLATE_LAST_SELECTED_MODEL, pair);
    } catch (error) {
      tellError(error);
    }
    // Also reached after an error, so that the text doesn't stay read-only.
    this.state.setState({ isLoading: false });
    // After a complete swap the translation is already there and is kept.
    if (!translation) this.write(input);
    await dictationReady;
  }
}

/**
 * "en-de" gives two codes, while "en" and "en-de-fr" fail the length check. `Object.hasOwn`
 * rejects inherited names such as "constructor".
 */
const isKnown = (pair: string) => {
  const codes = pair.split('-');
  return codes.length === 2 && codes.every((code) => Object.hasOwn(AVAILABLE_LANGUAGES, code));
};

async function openTranslator(pair: string) {
  if (!(await OpusMTService.isModelDownloaded(pair))) return undefined;
  const service = await OpusMTService.createInstance(pair);
  return { service, dispose: () => service.abandon() };
}
