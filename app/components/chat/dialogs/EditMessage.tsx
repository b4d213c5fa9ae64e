import { useState } from 'react';
import type { Edit, Edits } from '../Edits.ts';
import type { DialogProps } from './DialogProps.ts';
import { TextDialog } from './TextDialog.tsx';

interface Props extends Omit<DialogProps, 'view'> {
  edit: Edit;
  edits: Edits;
  /** False when the text can't be saved. */
  onSave: (key: string, edited: string) => Promise<boolean>;
}

export function EditMessage({ edit, edits, visible, onClose, onSave }: Props) {
  const [edited, setEdited] = useState(edit.edited);
  return (
    <TextDialog
      icon="ph:pencil-simple"
      title="Edit Message"
      placeholder="Input to the agent"
      text={edited}
      onChange={setEdited}
      visible={visible}
      onClose={() => {
        edits.keep({ ...edit, edited });
        onClose();
      }}
      onCancel={onClose}
      onSave={async () => {
        if (await onSave(edit.key, edited)) onClose();
      }}
    />
  );
}
