import type { ReactNode } from 'react';
import { Boundary } from '../components/layout/Boundary.tsx';
import { Empty } from '../components/layout/Empty.tsx';
import { jsExceptionHandler } from '../services/startup/crashLog.ts';

/** A screen that fails to draw takes no other one with it, and can be drawn anew. */
export const ScreenBoundary = ({ children }: { children: ReactNode }) => (
  <Boundary
    onFailure={(error) => jsExceptionHandler(error, true)}
    instead={(drawAnew) => (
      <Empty icon="ph:warning-circle" action={{ label: 'Try again', onPress: drawAnew }}>
        This screen could not be shown.
      </Empty>
    )}
  >
    {children}
  </Boundary>
);
