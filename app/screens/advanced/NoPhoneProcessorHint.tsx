import { Hint } from '../../components/layout/Hint.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';

/** A hint on screens for processors that only phones have. */
export function NoPhoneProcessorHint() {
  const { t } = useTranslation();
  return (
    <Hint>
      {t(
        'A computer has no such processor. Here your characters run on GGUF models: choose one in "Inference Settings".',
      )}
    </Hint>
  );
}
