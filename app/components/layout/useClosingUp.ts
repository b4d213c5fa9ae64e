import { useEffect, useState } from 'react';
import { motion } from '../theme/theme.ts';

/** While the items close up after one has gone, nothing can be pressed: a second tap would meet another item. */
export function useClosingUp(count: number): boolean {
  const [known, setKnown] = useState(count);
  const [isClosingUp, setClosingUp] = useState(false);
  if (known !== count) {
    setKnown(count);
    setClosingUp(count < known);
  }
  useEffect(() => {
    if (!isClosingUp) return;
    const timer = setTimeout(() => setClosingUp(false), motion.move);
    return () => clearTimeout(timer);
  }, [isClosingUp]);
  return isClosingUp;
}
