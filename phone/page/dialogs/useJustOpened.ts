import { useEffect, useState } from 'react';

const IGNORED_MS = 500;

/** True for the first half second. Presses in that time are ignored: they were meant for what was there before. */
export function useJustOpened(): boolean {
  const [isJustOpened, setJustOpened] = useState(true);
  useEffect(() => {
    const timer = setTimeout(() => setJustOpened(false), IGNORED_MS);
    return () => clearTimeout(timer);
  }, []);
  return isJustOpened;
}
