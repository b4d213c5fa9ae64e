import { useState } from 'react';
import { Button } from '../../../components/Button.tsx';
import { Dialog } from '../../../components/Dialog.tsx';
import { Field } from '../../../components/Field.tsx';
import { useTranslation } from '../../../components/Translation.tsx';
import type { DialogProps } from './DialogProps.ts';

export function EditMessage({
  view,
  visible,
  onClose,
  messageKey,
  text,
}: DialogProps & { messageKey: string; text: string }) {
  const { t } = useTranslation();
  const [edited, setEdited] = useState(text);
  const save = async () => {
    if (await view.session.saveMessageEdit(messageKey, edited)) onClose();
  };
  return (
    <Dialog
      icon="ph:pencil-simple"
      title={t('Edit Message')}
      visible={visible}
      onClose={onClose}
      actions={
        <>
          <Button kind="quiet" share onPress={onClose}>
            {t('Cancel')}
          </Button>
          <Button share onPress={save}>
            {t('Save')}
          </Button>
        </>
      }
    >
      <Field
        autoFocus
        multiline
        numberOfLines={3}
        value={edited}
        onChangeText={setEdited}
        placeholder={t('Input to the agent')}
      />
    </Dialog>
  );
}
