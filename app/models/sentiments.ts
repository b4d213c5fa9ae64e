/** Emotions, in the order of the emotion model's output. */
export const SENTIMENT_LABELS = [
  'admiration',
  'amusement',
  'anger',
  'annoyance',
  'approval',
  'caring',
  'confusion',
  'curiosity',
  'desire',
  'disappointment',
  'disapproval',
  'disgust',
  'embarrassment',
  'excitement',
  'fear',
  'gratitude',
  'grief',
  'joy',
  'love',
  'nervousness',
  'optimism',
  'pride',
  'realization',
  'relief',
  'remorse',
  'sadness',
  'surprise',
  'neutral',
] as const;

export type SentimentLabel = (typeof SENTIMENT_LABELS)[number];

/** A score for each emotion, from 0 to 1. */
export type SentimentScores = Record<SentimentLabel, number>;

/** Emojis that are shown with the emotions. */
export const SENTIMENT_EMOJIS: Readonly<Record<SentimentLabel, string>> = {
  admiration: '🤩',
  amusement: '😂',
  anger: '😡',
  annoyance: '😒',
  approval: '👍',
  caring: '🥰',
  confusion: '😕',
  curiosity: '🤔',
  desire: '😏',
  disappointment: '😞',
  disapproval: '👎',
  disgust: '🤢',
  embarrassment: '😳',
  excitement: '😆',
  fear: '😱',
  gratitude: '🙏',
  grief: '😢',
  joy: '😄',
  love: '❤️',
  nervousness: '😬',
  optimism: '😊',
  pride: '🦚',
  realization: '😮',
  relief: '😅',
  remorse: '😔',
  sadness: '😢',
  surprise: '😲',
  neutral: '😐',
};

/** Minimum scores of the "bge" model. */
export const BGE_SENTIMENT_THRESHOLDS: Readonly<Record<SentimentLabel, number>> = {
  admiration: 0.3,
  amusement: 0.25,
  anger: 0.15,
  annoyance: 0.2,
  approval: 0.15,
  caring: 0.2,
  confusion: 0.15,
  curiosity: 0.2,
  desire: 0.2,
  disappointment: 0.1,
  disapproval: 0.15,
  disgust: 0.2,
  embarrassment: 0.3,
  excitement: 0.25,
  fear: 0.4,
  gratitude: 0.25,
  grief: 0.85,
  joy: 0.2,
  love: 0.3,
  nervousness: 0.6,
  optimism: 0.2,
  pride: 0.7,
  realization: 0.1,
  relief: 0.5,
  remorse: 0.2,
  sadness: 0.2,
  surprise: 0.15,
  neutral: 0.3,
};

/** Ways to find a text's emotions: a list of words, or one of two models. */
export enum ClassifierType {
  BASIC_SENTIMENT = 0,
  BGE_SENTIMENT = 1,
  ROBERTA_SENTIMENT = 2,
}

/** What a text asks for, with regard to the calendar. */
export enum ClassifierLabel {
  NONE = 0,
  SCHEDULE_INSTRUCTION = 1,
  SCHEDULE_QUERY = 2,
}
