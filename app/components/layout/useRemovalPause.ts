import { useEffect, useState } from 'react';
import { motion } from '../../../design/theme.ts';

/** True for a short time after an item was removed. Until the others have moved up, a tap could hit the wrong one. */
export function useRemovalPause(count: number): boolean {
  const [known, setKnown] = useState(count);
  const [isPaused, setClosingUp] = useState(false);
  if (known !== count) {
    setKnown(count);
    setClosingUp(count < known);
  }
  useEffect(() => {
    if (!isPaused) return;
    const timer = setTimeout(() => setClosingUp(false), motion.move);
    return () => clearTimeout(timer);
  }, [isPaused]);
  return isPaused;
}
