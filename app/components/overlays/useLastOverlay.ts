import { useState } from 'react';

/** What lies over a screen, or did last: its content stays until it has faded out. Each one has a number of its own. */
export function useLastOverlay<Overlay extends object>(overlay: Overlay | null) {
  const [last, setLast] = useState<{ overlay: Overlay; count: number }>();
  if (overlay && overlay !== last?.overlay) setLast({ overlay, count: (last?.count ?? 0) + 1 });
  return last && { ...last, visible: overlay === last.overlay };
}
