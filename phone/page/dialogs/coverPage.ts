interface Cover {
  /** Lies in a child of the body. */
  place: Element;
  /** Its `zIndex`. */
  height: number;
  /** This child of the body lies above it and can be used too. */
  free?: Element;
}

/** The last one is the highest. */
let covers: Cover[] = [];
const covered = new WeakSet<HTMLElement>();
const laterOnes = new MutationObserver(update);

/**
 * Everything outside `place` can't be read or used until the returned function is called, also what opens later. Of several
 * covers only the highest can be used.
 */
export function coverPage(place: Element, height: number, free?: Element): () => void {
  const cover = { place, height, free };
  covers = [...covers, cover].sort((one, other) => one.height - other.height);
  update();
  laterOnes.observe(document.body, { childList: true });
  addEventListener('keydown', ignoreEscape, { capture: true });
  return () => {
    covers = covers.filter((other) => other !== cover);
    update();
    if (covers.length) return;
    removeEventListener('keydown', ignoreEscape, { capture: true });
    laterOnes.disconnect();
  };
}

function update(): void {
  const highest = covers.at(-1);
  for (const child of document.body.children as HTMLCollectionOf<HTMLElement>) {
    const isBelow = highest !== undefined && !child.contains(highest.place) && child !== highest.free;
    if (isBelow && !child.inert) covered.add(child);
    else if (isBelow || !covered.delete(child)) continue;
    child.inert = isBelow;
    // Otherwise its texts can be copied from a printed PDF.
    child.style.opacity = isBelow ? '0' : '';
  }
}

/** Dialogs listen for it on the document, and the back button reaches them as this key. */
function ignoreEscape(event: KeyboardEvent): void {
  if (event.key === 'Escape') event.stopImmediatePropagation();
}
