/*
 * The common form of the dialogs that edit one text: a multiline field with "Cancel" and "Save"
 * below it. It holds no state: the text comes in by `text`, changes go out by `onChange`, and the
 * caller decides what closing, cancelling and saving mean. While `busy`, the field is read-only
 * and "Cancel" is disabled.
 */
import { Button } from '../../../../design/Button.tsx';
import { Dialog } from '../../../../design/Dialog.tsx';
import type { IconName } from '../../../../design/Icon.tsx';
import { t } from '../../../i18n/translation.ts';
import type { TextChange } from '../../../services/utils/text.ts';
import { Field } from '../../controls/Field.tsx';

interface Props {
  icon: IconName;
  /**
   * Passed to `t` here, like `placeholder`, and also used as the accessible label of the field.
   */
  title: string;
  placeholder: string;
  text: string;
  onChange: (text: string) => void;
  onEdit?: (change: TextChange) => void;
  visible: boolean;
  /** The text is being saved. */
  busy?: boolean;
  /**
   * Separate from `onCancel`, so that a caller can keep the text when the dialog is merely
   * dismissed.
   */
  onClose: () => void;
  onCancel: () => void;
  onSave: () => void;
}

/** Edits a text of a few lines. */
export function TextDialog(props: Props) {
  const { icon, title, placeholder, text, onChange, onEdit, visible, busy, onClose, onCancel, onSave } = props;
  return (
    <Dialog
      icon={icon}
      title={t(title)}
      visible={visible}
      onClose={onClose}
      actions={
        <>
          <Button kind="quiet" share disabled={busy} onPress={onCancel}>
            {t('Cancel')}
          </Button>
          <Button share busy={busy} onPress={onSave}>
            {t('Save')}
          </Button>
        </>
      }
    >
      <Field
        autoFocus
        multiline
        numberOfLines={3}
        value={text}
        onChangeText={onChange}
        onEdit={onEdit}
        placeholder={t(placeholder)}
        aria-label={t(title)}
        readOnly={busy}
      />
    </Dialog>
  );
}
