import { Dialog } from '../../../components/overlays/Dialog.tsx';
import { Text } from '../../../components/text/Text.tsx';
import { useTranslation } from '../../../components/text/Translation.tsx';
import type { DialogProps } from './DialogProps.ts';

/** The passages of reference documents that went into a reply. */
export function ReferenceContext({ visible, onClose, text }: DialogProps & { text: string }) {
  const { t } = useTranslation();
  return (
    <Dialog icon="ph:books" title={t('Reference Document Context')} visible={visible} onClose={onClose}>
      <Text as="note" selectable>
        {text}
      </Text>
    </Dialog>
  );
}
