import { ReferenceDocumentSelectionModal } from '../../references/ReferenceDocumentSelectionModal.tsx';
import type { DialogProps } from './DialogProps.ts';

/** The character knows the chosen document until the user closes its card. */
export const ChooseDocument = ({ view, onClose }: DialogProps) => (
  <ReferenceDocumentSelectionModal
    onSelectLorebook={(document) => {
      onClose();
      void view.session.attach((from) => from.attachReference(document));
    }}
    onClose={onClose}
  />
);
