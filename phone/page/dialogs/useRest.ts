import { useEffect, useState } from 'react';

const REST_MS = 500;

/** True for the first half second: a press that comes so soon was meant for what lay there before. */
export function useRest(): boolean {
  const [isResting, setResting] = useState(true);
  useEffect(() => {
    const timer = setTimeout(() => setResting(false), REST_MS);
    return () => clearTimeout(timer);
  }, []);
  return isResting;
}
