import { useChat } from '../useChat.ts';
import type { DialogProps } from './DialogProps.ts';
import { TextDialog } from './TextDialog.tsx';

/** What the next reply has to heed. It holds until a message is sent. */
export function AddInstruction({ view, visible, onClose }: DialogProps) {
  const { session } = view;
  return (
    <TextDialog
      icon="ph:note-pencil"
      title="Add Instruction"
      placeholder="Give instructions for the next response"
      text={useChat(view, (state) => state.instruction)}
      onChange={(text) => session.setInstruction(text)}
      visible={visible}
      onClose={onClose}
      onCancel={() => {
        session.setInstruction('');
        onClose();
      }}
      onSave={onClose}
    />
  );
}
