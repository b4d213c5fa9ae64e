import { Button } from '../../../components/Button.tsx';
import { Dialog } from '../../../components/Dialog.tsx';
import { Field } from '../../../components/Field.tsx';
import { useTranslation } from '../../../components/Translation.tsx';
import { useChat } from '../useChat.ts';
import type { DialogProps } from './DialogProps.ts';

/** What the next reply has to heed. It holds until a message is sent. */
export function AddInstruction({ view, visible, onClose }: DialogProps) {
  const { session } = view;
  const { t } = useTranslation();
  const instruction = useChat(view, (state) => state.instruction);
  const cancel = () => {
    session.setInstruction('');
    onClose();
  };
  return (
    <Dialog
      icon="ph:note-pencil"
      title={t('Add Instruction')}
      visible={visible}
      onClose={onClose}
      actions={
        <>
          <Button kind="quiet" share onPress={cancel}>
            {t('Cancel')}
          </Button>
          <Button share onPress={onClose}>
            {t('Save')}
          </Button>
        </>
      }
    >
      <Field
        autoFocus
        multiline
        numberOfLines={3}
        value={instruction}
        onChangeText={(text) => session.setInstruction(text)}
        placeholder={t('Give instructions for the next response')}
      />
    </Dialog>
  );
}
