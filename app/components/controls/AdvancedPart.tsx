import { type ReactNode, useState } from 'react';
import { useTranslation } from '../text/Translation.tsx';
import { Unfold } from './Unfold.tsx';

interface Props {
  /** What it belongs to, where that outlives it: in a sheet it is still open the next time. */
  of?: object;
  children: ReactNode;
}

const OPEN = new WeakSet<object>();

/** What few need: it shows when asked for, and stays. */
export function AdvancedPart({ of, children }: Props) {
  const { t } = useTranslation();
  const [isShown, setShown] = useState(of !== undefined && OPEN.has(of));
  if (isShown) return children;
  const open = () => {
    if (of) OPEN.add(of);
    setShown(true);
  };
  return (
    <Unfold isOpen={false} onPress={open}>
      {t('Show advanced settings')}
    </Unfold>
  );
}
