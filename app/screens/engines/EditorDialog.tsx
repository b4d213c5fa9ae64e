import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { Dialog } from '../../../design/Dialog.tsx';
import type { IconName } from '../../../design/Icon.tsx';
import { space } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { isConfirmed } from '../../services/utils/alerts.ts';

const QUESTION = 'Are you sure you want to delete?';

interface Props {
  icon: IconName;
  title: string;
  /** Index of the entry in its list; -1 for a new one, null while the dialog is closed. */
  index: number | null;
  save?: string;
  /** Closes the dialog, unless something is missing. */
  onSave: (index: number) => void;
  onDelete?: (index: number) => void;
  /** Called before `onClose` when the user closes the dialog without a button, maybe by mistake. */
  onKeep: () => void;
  onClose: () => void;
  children: ReactNode;
}

/** Edits an entry of a list. Only stored entries can be deleted. */
export function EditorDialog({ index, save = 'Save', title, children, ...props }: Props) {
  const { icon, onSave, onDelete, onKeep, onClose } = props;
  // The dialog keeps its content while it fades out.
  const [shown, setShown] = useState(index);
  if (index !== null && index !== shown) setShown(index);
  const remove = async () => {
    if (index === null || !(await isConfirmed('Delete', QUESTION, { text: 'Delete', style: 'destructive' }))) return;
    onDelete?.(index);
    onClose();
  };
  return (
    <Dialog
      icon={icon}
      title={t(title)}
      visible={index !== null}
      onClose={() => {
        onKeep();
        onClose();
      }}
      actions={
        <>
          <Button kind="quiet" share onPress={onClose}>
            {t('Cancel')}
          </Button>
          <Button share onPress={() => index !== null && onSave(index)}>
            {t(save)}
          </Button>
          {onDelete && shown !== null && shown >= 0 ? (
            <View style={styles.apart}>
              <Button kind="danger" soft share onPress={remove}>
                {t('Delete')}
              </Button>
            </View>
          ) : null}
        </>
      }
    >
      <View style={styles.form}>{children}</View>
    </Dialog>
  );
}

const styles = StyleSheet.create({ form: { gap: space.l }, apart: { flexDirection: 'row', width: '100%' } });
