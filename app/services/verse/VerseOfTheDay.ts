import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH } from '../../config/folders.ts';
import { estimateLoadingTimeFromPromptCharCount } from '../utils/numbers.ts';
import { MINISTER } from './MINISTER.ts';

const PASSAGES = `${APP_DATA_PATH}/mormon/book-of-mormon.txt`;
const SECOND_MS = 1000;

const { description, personality } = MINISTER.charCard.data;

/** A passage picked at random, above a chat that no engine answers yet: it stays in loading. */
export class VerseOfTheDay {
  readonly state = createStore(() => ({
    /** Null until it is chosen. */
    verse: null as string | null,
    hasNoPassages: false,
    /** Seconds. */
    loadEstimate: estimateLoadingTimeFromPromptCharCount(description + personality, false),
    inputText: '',
  }));

  /** Gives what ends the countdown. */
  begin(): () => void {
    void this.chooseVerse();
    const countdown = setInterval(
      () => this.state.setState(({ loadEstimate }) => ({ loadEstimate: loadEstimate - 1 })),
      SECOND_MS,
    );
    return () => clearInterval(countdown);
  }

  private async chooseVerse(): Promise<void> {
    try {
      const passages = (await phone.files.readText(PASSAGES)).split('\n\n');
      this.state.setState({ verse: passages[Math.floor(Math.random() * passages.length)] });
    } catch (error) {
      console.warn('No verse could be chosen:', error);
      this.state.setState({ hasNoPassages: true });
    }
  }
}
