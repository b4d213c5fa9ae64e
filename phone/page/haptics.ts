/*
 * Vibrates for milliseconds, pulse and pause in turn; without `navigator.vibrate` nothing happens.
 */
import type { Haptics } from '../ports/haptics.ts';

const vibrate = async (...pattern: number[]): Promise<void> => void navigator.vibrate?.(pattern);

export const haptics: Haptics = {
  impact: () => vibrate(12),
  notice: () => vibrate(12, 80, 20),
  selection: () => vibrate(6),
};
