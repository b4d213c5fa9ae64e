/*
 * Shows a given text, selectable and read-only, in a dialog. It needs no `view`, since the text
 * comes as a prop.
 */
import { Dialog } from '../../../../design/Dialog.tsx';
import { Text } from '../../../../design/Text.tsx';
import { t } from '../../../i18n/translation.ts';
import type { DialogProps } from './DialogProps.ts';

/**
 * `title` is translated here, so callers pass the untranslated words.
 */
interface Props extends Omit<DialogProps, 'view'> {
  title?: string;
  text: string;
}

/** The passages of reference documents that went into a reply. */
export function ReferenceContext({ title = 'Reference Document Context', text, visible, onClose }: Props) {
  return (
    <Dialog icon="ph:books" title={t(title)} visible={visible} onClose={onClose}>
      <Text as="note" selectable>
        {text}
      </Text>
    </Dialog>
  );
}
