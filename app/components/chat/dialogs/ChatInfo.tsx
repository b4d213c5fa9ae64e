/*
 * Shows the `chatInfo` text of the session's state in a dialog, to read or to copy. The text is
 * selectable but can't be edited, and both ways to close the dialog lead to the same `onClose`.
 */
import { ScrollView, StyleSheet } from 'react-native';
import { Button } from '../../../../design/Button.tsx';
import { Dialog } from '../../../../design/Dialog.tsx';
import { Text } from '../../../../design/Text.tsx';
import { colour, radius, space } from '../../../../design/theme.ts';
import { t } from '../../../i18n/translation.ts';
import { LocalisedText } from '../../text/LocalisedText.tsx';
import { useChat } from '../useChat.ts';
import type { DialogProps } from './DialogProps.ts';

/** Engine and system prompt. */
export function ChatInfo({ view, visible, onClose }: DialogProps) {
  // Subscribed, so the text follows the state while the dialog is open.
  const info = useChat(view, (state) => state.chatInfo);
  return (
    <Dialog
      title={t('Chat Info')}
      visible={visible}
      onClose={onClose}
      actions={
        <Button kind="quiet" share onPress={onClose}>
          {t('Close')}
        </Button>
      }
    >
      <LocalisedText as="small" style={styles.note}>
        (long press text below to select)
      </LocalisedText>
      <ScrollView style={styles.box}>
        <Text as="note" selectable>
          {info}
        </Text>
      </ScrollView>
    </Dialog>
  );
}

/**
 * The box grows with its text up to a height of 500; a longer text scrolls inside it, while the
 * hint above stays in place.
 */
const styles = StyleSheet.create({
  note: { textAlign: 'center', marginBottom: space.m },
  box: { maxHeight: 500, padding: space.m, borderRadius: radius.m, borderWidth: 1, borderColor: colour.border },
});
