/*
 * Edits the instruction directly in the session's state, without a draft of its own, so closing
 * the dialog keeps what was typed, just as "Save" does.
 */
import { useChat } from '../useChat.ts';
import type { DialogProps } from './DialogProps.ts';
import { TextDialog } from './TextDialog.tsx';

/** An instruction for the next reply. */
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
        // The text is already in the state, so cancelling has to empty it.
        session.setInstruction('');
        onClose();
      }}
      onSave={onClose}
    />
  );
}
