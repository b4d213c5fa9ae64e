import type { ReactNode } from 'react';

/** Covers the whole page, dialogs and the lock. Touches outside its content reach the page below. */
export const Layer = ({ height = 11_000, children }: { height?: number; children: ReactNode }) => (
  <div
    style={{
      position: 'fixed',
      inset: 0,
      zIndex: height,
      display: 'flex',
      flexDirection: 'column',
      paddingTop: 'env(safe-area-inset-top)',
      pointerEvents: 'none',
    }}
  >
    {children}
  </div>
);
