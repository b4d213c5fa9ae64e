import { Hint } from '../../components/layout/Hint.tsx';
import { t } from '../../i18n/translation.ts';

/** A hint on screens for processors that only phones have. */
export function NoPhoneProcessorHint() {
  return (
    <Hint>
      {t(
        'A computer has no such processor. Here your characters run on GGUF models: choose one in "Inference Settings".',
      )}
    </Hint>
  );
}
