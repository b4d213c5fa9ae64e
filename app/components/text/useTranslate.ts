import { useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from './Translation.tsx';

/** `t` for what lives longer than a drawing: the same function, in whatever language holds when it is called. */
export function useTranslate(): (text: string) => string {
  const { t } = useTranslation();
  const latest = useRef(t);
  useLayoutEffect(() => {
    latest.current = t;
  });
  const [translate] = useState(() => (text: string) => latest.current(text));
  return translate;
}
