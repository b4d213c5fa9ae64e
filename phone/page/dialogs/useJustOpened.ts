import { useEffect, useState } from 'react';

const IGNORED_MS = 500;

/** True for the first half second, or as long as given. */
export function useJustOpened(ms = IGNORED_MS): boolean {
  const [isJustOpened, setJustOpened] = useState(true);
  useEffect(() => {
    const timer = setTimeout(() => setJustOpened(false), ms);
    return () => clearTimeout(timer);
  }, [ms]);
  return isJustOpened;
}
