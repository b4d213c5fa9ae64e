import type { ReactNode } from 'react';
import { HEIGHTS } from './HEIGHTS.ts';

/** Covers the whole page. Touches outside its content reach the page below. */
export const Layer = ({ height = HEIGHTS.notices, children }: { height?: number; children: ReactNode }) => (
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
