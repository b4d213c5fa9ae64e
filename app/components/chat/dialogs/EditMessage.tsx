/*
 * Edits a message in a `TextDialog` and keeps the draft outside the component with each change.
 * Closing the dialog therefore leaves the draft for later, while "Cancel" and a successful save go
 * through `end`, which drops it.
 */
import { useState } from 'react';
import type { TextChange } from '../../../services/utils/text.ts';
import { useReloadWarning } from '../../navigation/useReloadWarning.web.ts';
import { type Edit, endEdit, keepEdit } from '../Edits.ts';
import type { DialogProps } from './DialogProps.ts';
import { TextDialog } from './TextDialog.tsx';

interface Props extends Omit<DialogProps, 'view'> {
  edit: Edit;
  /** Waits for the user's turn. False when the text can't be saved. */
  onSave: (key: string, edited: string) => Promise<boolean>;
  onEdit?: (change: TextChange) => void;
}

export function EditMessage({ edit, visible, onClose, onSave, onEdit }: Props) {
  const [edited, setEdited] = useState(edit.edited);
  const [isSaving, setIsSaving] = useState(false);
  const [isAnswered, setIsAnswered] = useState(false);
  // `isAnswered` is needed because the dialog may stay mounted while it fades out: `edited` still
  // differs from the original then, and the warning would remain.
  useReloadWarning(!isAnswered && edited !== edit.text);
  const change = (text: string) => {
    setEdited(text);
    keepEdit({ ...edit, edited: text });
  };
  const end = () => {
    endEdit(edit);
    setIsAnswered(true);
    onClose();
  };
  const save = async () => {
    // Locks the field and the buttons, so the text that is being saved can't change before the
    // answer.
    setIsSaving(true);
    const isSaved = await onSave(edit.key, edited);
    setIsSaving(false);
    if (isSaved) end();
  };
  return (
    <TextDialog
      icon="ph:pencil-simple"
      title="Edit Message"
      placeholder="Type your message here"
      text={edited}
      onChange={change}
      onEdit={onEdit}
      visible={visible}
      onClose={onClose}
      onCancel={end}
      busy={isSaving}
      onSave={save}
    />
  );
}
