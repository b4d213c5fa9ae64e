import { useEffect, useState } from 'react';
import { AccessibilityInfo } from 'react-native';
import { phone } from '../../../phone/ports/phone.ts';
import { t } from '../../i18n/translation.ts';

const CONFIRMATION_MS = 2000;

/** Copies texts to the clipboard. `isCopied` is true for a short time after success. */
export function useCopy(): { isCopied: boolean; copy: (text: string) => Promise<boolean> } {
  const [copies, setCopies] = useState(0);
  const [isCopied, setCopied] = useState(false);
  useEffect(() => {
    if (!copies) return;
    const timer = setTimeout(() => setCopied(false), CONFIRMATION_MS);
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
