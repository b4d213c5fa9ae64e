import { type ReactNode, useEffect, useState } from 'react';

/** Renders its content after a short delay, so that a dialog with a long list opens immediately. */
export function DelayedRender({ delay = 100, children }: { delay?: number; children: ReactNode }) {
  const [shown, setShown] = useState(false);
  useEffect(() => {
    if (shown) return;
    const timer = setTimeout(() => setShown(true), delay);
    return () => clearTimeout(timer);
  }, [delay, shown]);
  return shown ? children : null;
}
