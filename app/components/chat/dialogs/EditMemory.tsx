/*
 * Lets the user correct or remove one recalled memory. The text is a local draft until "Save"
 * hands it to the session together with the memory it belongs to. Both actions wait for the
 * session's answer and close the dialog only when it reports success.
 */
import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { Button } from '../../../../design/Button.tsx';
import { Dialog } from '../../../../design/Dialog.tsx';
import { space } from '../../../../design/theme.ts';
import { t } from '../../../i18n/translation.ts';
import type { RecalledMemory } from '../../../services/chat/context/contextSources.ts';
import { Field } from '../../controls/Field.tsx';
import { LocalisedText } from '../../text/LocalisedText.tsx';
import type { DialogProps } from './DialogProps.ts';

/** Shows the memory that was recalled for a reply. The user can change or delete it. */
export function EditMemory({ view, visible, onClose, memory }: DialogProps & { memory: RecalledMemory }) {
  const { session } = view;
  // Taken from the memory once, when the dialog mounts; a memory without a summary starts as an
  // empty field.
  const [summary, setSummary] = useState(memory.summary ?? '');
  const save = async () => {
    // After a false result the dialog stays open with the draft, so the user can try again.
    if (await session.saveMemory(memory, summary)) onClose();
  };
  const forget = async () => {
    // The draft plays no part here: the memory is deleted whether or not its text was changed.
    if (await session.deleteMemory(memory)) onClose();
  };
  return (
    <Dialog
      icon="ph:brain"
      title={t('Edit Memory')}
      visible={visible}
      onClose={onClose}
      actions={
        <>
          <Button kind="danger" share onPress={forget}>
            {t('Delete')}
          </Button>
          <Button share onPress={save}>
            {t('Save')}
          </Button>
        </>
      }
    >
      <Field multiline numberOfLines={4} value={summary} onChangeText={setSummary} placeholder={t('Edit Text')} />
      <LocalisedText as="note" style={styles.note}>
        If you choose to edit this memory, it will be updated in the next chat.
      </LocalisedText>
    </Dialog>
  );
}

const styles = StyleSheet.create({ note: { marginTop: space.m } });
