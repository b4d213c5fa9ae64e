import { useState } from 'react';
import type { TextChange } from '../../../services/utils/text.ts';
import { useReloadWarning } from '../../navigation/useReloadWarning.web.ts';
import type { Edit, Edits } from '../Edits.ts';
import type { DialogProps } from './DialogProps.ts';
import { TextDialog } from './TextDialog.tsx';

interface Props extends Omit<DialogProps, 'view'> {
  edit: Edit;
  edits: Edits;
  /** Waits for the user's turn. False when the text can't be saved. */
  onSave: (key: string, edited: string) => Promise<boolean>;
  onEdit?: (change: TextChange) => void;
}

export function EditMessage({ edit, edits, visible, onClose, onSave, onEdit }: Props) {
  const [edited, setEdited] = useState(edit.edited);
  const [isSaving, setIsSaving] = useState(false);
  useReloadWarning(edited !== edit.text);
  const save = async () => {
    setIsSaving(true);
    const isSaved = await onSave(edit.key, edited);
    setIsSaving(false);
    if (isSaved) onClose();
  };
  return (
    <TextDialog
      icon="ph:pencil-simple"
      title="Edit Message"
      placeholder="Type your message here"
      text={edited}
      onChange={setEdited}
      onEdit={onEdit}
      visible={visible}
      onClose={() => {
        edits.keep({ ...edit, edited });
        onClose();
      }}
      onCancel={onClose}
      busy={isSaving}
      onSave={save}
    />
  );
}
