import { createStore } from 'zustand/vanilla';
import {
  ClassifierType,
  SENTIMENT_LABELS,
  type SentimentLabel,
  type SentimentScores,
} from '../../models/sentiments.ts';
import { tellError } from '../utils/alerts.ts';
import { ClassifierService } from './ClassifierService.ts';

interface State {
  text: string;
  busy: boolean;
  /** Of the last text that could be read. */
  scores: SentimentScores | null;
}

/** Anything weaker isn't shown. */
const WEAKEST = 0.01;

/** The screen on which the emotion model can be tried. */
export class SentimentTest {
  readonly state = createStore<State>(() => ({ text: '', busy: false, scores: null }));

  /** `translate` is for the title of the alert that tells a failure. */
  constructor(private readonly translate: (text: string) => string) {}

  setText(text: string): void {
    this.state.setState({ text });
  }

  async testSentiment(): Promise<void> {
    const { text, busy } = this.state.getState();
    if (!text || busy) return;
    this.state.setState({ busy: true });
    try {
      const classifier = await ClassifierService.getInstance(ClassifierType.ROBERTA_SENTIMENT);
      this.state.setState({ scores: await classifier.getSentiment(text) });
    } catch (error) {
      tellError(error, this.translate);
    } finally {
      this.state.setState({ busy: false });
    }
  }
}

/** What a text shows clearly enough, in the order of the labels. */
export const shownSentiments = (scores: SentimentScores): [label: SentimentLabel, score: number][] =>
  SENTIMENT_LABELS.flatMap((label) => (scores[label] > WEAKEST ? [[label, scores[label]]] : []));
