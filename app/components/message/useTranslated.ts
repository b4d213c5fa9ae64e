/*
 * Keeps the last translation together with the text it was made from, and offers it only while
 * both belong together.
 */
import { useState } from 'react';
import type { Translator } from '../../services/subsystems.ts';

/** The translation is dropped when the text changes. */
export function useTranslated(text: string, translator: Pick<Translator, 'translate'> | null | undefined) {
  const [made, setMade] = useState<{ source: string; text: string }>();
  const [isShown, setShown] = useState(false);
  // Compared, not cleared: if the old text comes back, its translation counts again.
  const isCurrent = made?.source === text;
  const translate = async () => {
    try {
      const translated = await translator?.translate(text);
      // Without a result, an earlier translation stays as it is.
      if (translated === undefined) return;
      setMade({ source: text, text: translated });
      setShown(true);
    } catch (error) {
      console.warn('A message was not translated:', error);
    }
  };
  return {
    translate: translator ? translate : undefined,
    shown: isCurrent && isShown ? made.text : undefined,
    toggle: isCurrent ? () => setShown(!isShown) : undefined,
  };
}
