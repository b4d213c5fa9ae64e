import { useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { StyleSheet, View } from 'react-native';
import { t } from '../i18n/translation.ts';
import { giveFocus } from './focus.web.ts';
import { LockView } from './LockView.tsx';

/** Lies over the app, the assistant and all dialogs. They stay as they are, but can't be read or used. */
export function LockCover() {
  const [place] = useState(() => document.createElement('div'));
  useLayoutEffect(() => coverPage(place), [place]);
  return createPortal(
    <View role="dialog" aria-modal aria-label={t('Veyra is locked')} style={styles.cover}>
      <LockView />
    </View>,
    place,
  );
}

/** Returns a function that uncovers it. */
function coverPage(place: HTMLElement): () => void {
  const focused = document.activeElement as HTMLElement | null;
  const covered = new Set<HTMLElement>();
  const cover = () => {
    for (const child of document.body.children as HTMLCollectionOf<HTMLElement>) {
      if (child === place || child.inert) continue;
      child.inert = true;
      covered.add(child);
    }
  };
  document.body.append(place);
  cover();
  const laterOnes = new MutationObserver(cover);
  laterOnes.observe(document.body, { childList: true });
  addEventListener('keydown', ignoreEscape, { capture: true });
  return () => {
    removeEventListener('keydown', ignoreEscape, { capture: true });
    laterOnes.disconnect();
    for (const child of covered) child.inert = false;
    place.remove();
    if (focused) giveFocus(focused);
  };
}

/** Dialogs listen for it on the document, and the back button reaches them as this key. */
function ignoreEscape(event: KeyboardEvent): void {
  if (event.key === 'Escape') event.stopImmediatePropagation();
}

const ABOVE_ALL = 15_000;

const styles = StyleSheet.create({
  cover: { position: 'fixed', inset: 0, zIndex: ABOVE_ALL } as object,
});
