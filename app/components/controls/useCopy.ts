import { useEffect, useState } from 'react';
import { AccessibilityInfo } from 'react-native';
import { phone } from '../../../phone/ports/phone.ts';
import { useTranslation } from '../text/Translation.tsx';

const TELLS_MS = 2000;

/** Puts texts on the clipboard. `isCopied` is true for a moment after one has arrived there; `copy` says whether it has. */
export function useCopy(): { isCopied: boolean; copy: (text: string) => Promise<boolean> } {
  const { t } = useTranslation();
  const [copies, setCopies] = useState(0);
  const [isCopied, setCopied] = useState(false);
  useEffect(() => {
    if (!copies) return;
    const timer = setTimeout(() => setCopied(false), TELLS_MS);
    return () => clearTimeout(timer);
  }, [copies]);
  const copy = async (text: string) => {
    try {
      await phone.clipboard.setText(text);
    } catch (error) {
      console.warn('Not copied:', error);
      return false;
    }
    setCopied(true);
    setCopies((count) => count + 1);
    AccessibilityInfo.announceForAccessibility(t('Copied'));
    return true;
  };
  return { isCopied, copy };
}
