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
  /** Result for the last text. */
  scores: SentimentScores | null;
}

/** Lower scores aren't shown. */
const MIN_SCORE = 0.01;

/** Tests the emotion model with a text of the user. */
export class SentimentTest {
  readonly state = createStore<State>(() => ({ text: '', busy: false, scores: null }));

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
      tellError(error);
    } finally {
      this.state.setState({ busy: false });
    }
  }
}

/** The scores that are high enough to show, in the order of the labels. */
export const shownSentiments = (scores: SentimentScores): [label: SentimentLabel, score: number][] =>
  SENTIMENT_LABELS.flatMap((label) => (scores[label] > MIN_SCORE ? [[label, scores[label]]] : []));
