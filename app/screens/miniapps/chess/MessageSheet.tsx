import { useState } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../components/controls/Button.tsx';
import { Field } from '../../../components/controls/Field.tsx';
import { BottomSheet } from '../../../components/overlays/BottomSheet.tsx';
import { useTranslation } from '../../../components/text/Translation.tsx';
import { space } from '../../../components/theme/theme.ts';
import type { Banter } from '../../../services/chess/Banter.ts';

const STOPS = [0.5, 0.7] as const;

interface Props {
  banter: Banter;
  /** First name of the character. */
  name: string;
  visible: boolean;
  onClose: () => void;
}

/** Where the user talks back. */
export function MessageSheet({ banter, name, visible, onClose }: Props) {
  const { t } = useTranslation();
  const { isBusy } = useStore(banter.state);
  const [text, setText] = useState('');
  const send = () => {
    if (!text || !banter.say(text)) return;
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
