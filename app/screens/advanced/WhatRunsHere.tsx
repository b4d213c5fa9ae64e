import { Hint } from '../../components/layout/Hint.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';

/** For engines that only a phone's own processor has. */
export function WhatRunsHere() {
  const { t } = useTranslation();
  return (
    <Hint>
      {t(
        'A computer has no such processor. Here your characters run on GGUF models: choose one in "Inference Settings".',
      )}
    </Hint>
  );
}
