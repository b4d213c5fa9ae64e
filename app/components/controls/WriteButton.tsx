import { Button } from '../../../design/Button.tsx';
import { t } from '../../i18n/translation.ts';

interface Props {
  /** The label. */
  children: string;
  isWriting: boolean;
  /** Another operation is running. */
  busy: boolean;
  disabled: boolean;
  onWrite: () => void;
  onStop: () => void;
}

/** Starts generating a text, and stops it while it is running. */
export function WriteButton({ children, isWriting, busy, disabled, onWrite, onStop }: Props) {
  if (isWriting) {
    return (
      <Button share kind="quiet" icon="ph:stop-fill" onPress={onStop}>
        {t('Stop')}
      </Button>
    );
  }
  return (
    <Button share busy={busy} disabled={disabled} onPress={onWrite}>
      {children}
    </Button>
  );
}
