import type { ReactNode } from 'react';

/** Over the whole page and whatever it shows. Touches beside its content go through. */
export const Layer = ({ height = 10_000, children }: { height?: number; children: ReactNode }) => (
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
