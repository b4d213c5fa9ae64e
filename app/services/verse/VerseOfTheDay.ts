import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH } from '../../config/folders.ts';
import { estimateLoadingTimeFromPromptCharCount } from '../utils/numbers.ts';
import { MINISTER } from './MINISTER.ts';

const PASSAGES = `${APP_DATA_PATH}/mormon/book-of-mormon.txt`;
const SECOND_MS = 1000;

const { description, personality } = MINISTER.charCard.data;

/** Shows a random passage. The chat below it has no engine yet, so it stays in the loading state. */
export class VerseOfTheDay {
  readonly state = createStore(() => ({
    /** Null until it is loaded. */
    verse: null as string | null,
    hasNoPassages: false,
    /** Remaining seconds. */
    loadEstimate: estimateLoadingTimeFromPromptCharCount(description + personality, false),
    inputText: '',
  }));

  /** Returns a function that stops the countdown. */
  begin(): () => void {
    void this.chooseVerse();
    const countdown = setInterval(() => {
      const loadEstimate = this.state.getState().loadEstimate - 1;
      this.state.setState({ loadEstimate });
      if (loadEstimate <= 0) clearInterval(countdown);
    }, SECOND_MS);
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
