import { Dialog } from '../../../components/Dialog.tsx';
import { Text } from '../../../components/Text.tsx';
import { useTranslation } from '../../../components/Translation.tsx';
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
