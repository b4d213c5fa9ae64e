import type { ReactNode } from 'react';
import { EmptyState } from '../components/layout/EmptyState.tsx';
import { ErrorBoundary } from '../components/layout/ErrorBoundary.tsx';
import { t } from '../i18n/translation.ts';
import { jsExceptionHandler } from '../services/startup/crashLog.ts';

/** Catches the errors of one screen, and offers to try again. */
export const ScreenErrorBoundary = ({ children }: { children: ReactNode }) => (
  <ErrorBoundary
    onFailure={(error) => jsExceptionHandler(error, true)}
    fallback={(retry) => (
      <EmptyState isScreen icon="ph:warning-circle" action={{ label: 'Try again', onPress: retry }}>
        {t('This screen could not be shown.')}
      </EmptyState>
    )}
  >
    {children}
  </ErrorBoundary>
);
