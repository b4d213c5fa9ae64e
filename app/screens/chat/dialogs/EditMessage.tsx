import { useState } from 'react';
import type { DialogProps } from './DialogProps.ts';
import { TextDialog } from './TextDialog.tsx';

interface Props extends DialogProps {
  messageKey: string;
  text: string;
}

export function EditMessage({ view, visible, onClose, messageKey, text }: Props) {
  const [edited, setEdited] = useState(text);
  return (
    <TextDialog
      icon="ph:pencil-simple"
      title="Edit Message"
      placeholder="Input to the agent"
      text={edited}
      onChange={setEdited}
      visible={visible}
      onClose={onClose}
      onCancel={onClose}
      onSave={async () => {
        if (await view.session.saveMessageEdit(messageKey, edited)) onClose();
      }}
    />
  );
}
