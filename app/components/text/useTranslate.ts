import { useLayoutEffect, useRef, useState } from 'react';
import type { Translate } from '../../i18n/translation.ts';
import { useTranslation } from './Translation.tsx';

/** `t` for what lives longer than a drawing: the same function, in whatever language holds when it is called. */
export function useTranslate(): Translate {
  const { t } = useTranslation();
  const latest = useRef(t);
  useLayoutEffect(() => {
    latest.current = t;
  });
  const [translate] = useState((): Translate => (key, parameters) => latest.current(key, parameters));
  return translate;
}
