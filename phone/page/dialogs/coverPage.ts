/**
 * Everything outside `place` can't be read or used until the returned function is called, also what opens later.
 * `place` lies in a child of the body.
 */
export function coverPage(place: Element): () => void {
  const covered = new Set<HTMLElement>();
  const cover = () => {
    for (const child of document.body.children as HTMLCollectionOf<HTMLElement>) {
      if (child.contains(place) || child.inert) continue;
      child.inert = true;
      covered.add(child);
    }
  };
  cover();
  const laterOnes = new MutationObserver(cover);
  laterOnes.observe(document.body, { childList: true });
  addEventListener('keydown', ignoreEscape, { capture: true });
  return () => {
    removeEventListener('keydown', ignoreEscape, { capture: true });
    laterOnes.disconnect();
    for (const child of covered) child.inert = false;
  };
}

/** Dialogs listen for it on the document, and the back button reaches them as this key. */
function ignoreEscape(event: KeyboardEvent): void {
  if (event.key === 'Escape') event.stopImmediatePropagation();
}
