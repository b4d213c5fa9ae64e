/*
 * Reduces the many emotion labels to five moods, so that animations can react to a few groups
 * instead of each label.
 */
import type { SentimentLabel } from '../../models/sentiments.ts';

/** The groups of emotions that animated figures can show. */
export type Mood = 'amazed' | 'pleased' | 'troubled' | 'calm' | 'pensive';

/**
 * `satisfies` rejects keys that aren't labels, while the declared type allows a lookup with any
 * string.
 */
const MOODS: Partial<Record<string, Mood>> = {
  admiration: 'amazed',
  amusement: 'amazed',
  excitement: 'amazed',
  pride: 'amazed',
  realization: 'amazed',
  surprise: 'amazed',
  curiosity: 'pleased',
  desire: 'pleased',
  gratitude: 'pleased',
  joy: 'pleased',
  love: 'pleased',
  optimism: 'pleased',
  anger: 'troubled',
  annoyance: 'troubled',
  confusion: 'troubled',
  disappointment: 'troubled',
  disapproval: 'troubled',
  disgust: 'troubled',
  embarrassment: 'troubled',
  fear: 'troubled',
  grief: 'troubled',
  nervousness: 'troubled',
  remorse: 'troubled',
  sadness: 'troubled',
  relief: 'calm',
  neutral: 'calm',
} satisfies Partial<Record<SentimentLabel, Mood>>;

/**
 * Labels without an entry, such as "approval" and "caring", count as "pensive".
 */
export const moodOf = (label: string): Mood => MOODS[label] ?? 'pensive';
