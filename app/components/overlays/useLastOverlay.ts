import { useState } from 'react';

/**
 * The current overlay of a screen, or the last one, whose content is needed until it has faded out. `count` is unique.
 */
export function useLastOverlay<Overlay extends object>(overlay: Overlay | null) {
  const [last, setLast] = useState<{ overlay: Overlay; count: number }>();
  if (overlay && overlay !== last?.overlay) setLast({ overlay, count: (last?.count ?? 0) + 1 });
  return last && { ...last, visible: overlay === last.overlay };
}
