import { type ReactNode, useState } from 'react';
import { t } from '../../i18n/translation.ts';
import { ShowMoreButton } from './ShowMoreButton.tsx';

interface Props {
  /** An object that remembers the open state, for sheets that are closed and opened again. */
  of?: object;
  children: ReactNode;
}

const openOwners = new WeakSet<object>();

/** Hides its content behind a button. Once it is open, it stays open. */
export function AdvancedOptions({ of, children }: Props) {
  const [isShown, setShown] = useState(of !== undefined && openOwners.has(of));
  if (isShown) return children;
  const open = () => {
    if (of) openOwners.add(of);
    setShown(true);
  };
  return (
    <ShowMoreButton isOpen={false} onPress={open}>
      {t('Show advanced settings')}
    </ShowMoreButton>
  );
}
