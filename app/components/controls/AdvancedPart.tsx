import { type ReactNode, useState } from 'react';
import { useTranslation } from '../text/Translation.tsx';
import { Unfold } from './Unfold.tsx';

/** What few need: it shows when asked for, and stays. */
export function AdvancedPart({ children }: { children: ReactNode }) {
  const { t } = useTranslation();
  const [isShown, setShown] = useState(false);
  if (isShown) return children;
  return (
    <Unfold isOpen={false} onPress={() => setShown(true)}>
      {t('Show advanced settings')}
    </Unfold>
  );
}
