import { useState } from 'react';
import type { Edit } from '../ChatView.ts';
import type { DialogProps } from './DialogProps.ts';
import { TextDialog } from './TextDialog.tsx';

export function EditMessage({ view, visible, onClose, edit }: DialogProps & { edit: Edit }) {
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
        view.keepEdit({ ...edit, edited });
        onClose();
      }}
      onCancel={onClose}
      onSave={async () => {
        if (await view.session.saveMessageEdit(edit.key, edited)) onClose();
      }}
    />
  );
}
