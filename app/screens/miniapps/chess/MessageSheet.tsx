/*
 * Holds the draft of a message to the opponent and hands it to `OpponentChat`. The same store
 * tells when the opponent is busy, which disables the button and changes its label.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../../design/Button.tsx';
import { space } from '../../../../design/theme.ts';
import { Field } from '../../../components/controls/Field.tsx';
import { BottomSheet } from '../../../components/overlays/BottomSheet.tsx';
import { t } from '../../../i18n/translation.ts';
import type { OpponentChat } from '../../../services/chess/OpponentChat.ts';

const STOPS = [0.5, 0.7] as const;

interface Props {
  opponentChat: OpponentChat;
  /** First name of the character. */
  name: string;
  visible: boolean;
  onClose: () => void;
}

/** Lets the user write a message to the opponent. */
export function MessageSheet({ opponentChat, name, visible, onClose }: Props) {
  const { isBusy } = useStore(opponentChat.state);
  // The parent keeps this component mounted and switches `visible`, so a draft outlives closing
  // the sheet.
  const [text, setText] = useState('');
  const send = () => {
    // `say` reports whether it took the message. If not, the text and the sheet stay, so that
    // nothing typed is lost.
    if (!text || !opponentChat.say(text)) return;
    setText('');
    onClose();
  };
  return (
    <BottomSheet title={t('Send Message')} visible={visible} snapPoints={STOPS} onClose={onClose}>
      <View style={{ gap: space.l }}>
        <Field multiline value={text} onChangeText={setText} placeholder={t('Say something!')} />
        <Button disabled={isBusy} onPress={send}>
          {isBusy ? `${name}${t(' is thinking of something to say...')}` : t('Send Message')}
        </Button>
      </View>
    </BottomSheet>
  );
}
