import { useTranslation } from '../text/Translation.tsx';
import { Button } from './Button.tsx';

interface Props {
  /** What is written by it. */
  children: string;
  isWriting: boolean;
  /** Something else is under way. */
  busy: boolean;
  disabled: boolean;
  onWrite: () => void;
  onStop: () => void;
}

/** Has the chat model write a text; while it writes, the same button stops it. */
export function WriteButton({ children, isWriting, busy, disabled, onWrite, onStop }: Props) {
  const { t } = useTranslation();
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
