/*
 * Connects the shared input field to the scene's chat. Text, phase and the enter key setting come
 * from the chat's store, and typing, sending and stopping go back to the chat. The plus button
 * only asks the view to show the actions sheet, which is drawn elsewhere.
 */
import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { focusField, hideKeyboard } from '../../components/chat/hideKeyboard.web.ts';
import { LoadingCover } from '../../components/chat/LoadingCover.tsx';
import { Composer, ComposerCover } from '../../components/controls/Composer.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { t } from '../../i18n/translation.ts';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';
import { isVisible } from '../../services/utils/text.ts';
import type { SceneView } from './SceneView.ts';

interface Props {
  view: SceneView;
  navigation: ScreenProps<'GroupChatScreen'>['navigation'];
}

/** A text becomes a line of the chosen speaker. Without a text the model writes the speaker's next line. */
export function SceneComposer({ view, navigation }: Props) {
  const { chat } = view;
  const text = useStore(chat.store, (state) => state.inputText);
  const enterSends = useStore(chat.store, (state) => state.enterKeySends);
  const phase = useStore(chat.store, (state) => state.phase);
  const busy = isModelsTurn(phase);
  // The dependency makes this run when busy changes, not at each new piece of the reply. When busy
  // turns false, the keyboard is left alone.
  useEffect(() => {
    if (busy) hideKeyboard();
  }, [busy]);

  const send = () => void chat.sendMessage();
  // This is wider than busy: it holds in every phase except the user's turn, including those that
  // aren't the model's. It disables the Play button, which calls the same send as the normal
  // button and appears only when the text has nothing visible, for example just spaces.
  const isWaiting = phase !== "user's turn";
  return (
    <View style={styles.foot}>
      <Composer
        field={focusField}
        value={text}
        onChangeText={(changed) => chat.setInput(changed)}
        onSend={send}
        onAdd={() => view.show({ kind: 'actions' })}
        placeholder={t('Type your message here')}
        enterSends={enterSends}
        busy={busy}
        waits={isWaiting}
        action={
          isVisible(text) ? undefined : { icon: 'ph:play-fill', label: 'Play', disabled: isWaiting, onPress: send }
        }
        cover={
          phase === 'loading' ? (
            <LoadingCover store={chat.store} navigation={navigation} />
          ) : busy ? (
            <ComposerCover icon="ph:stop-fill" onPress={() => void chat.stopGenerating()}>
              {t(phase === 'stopping' ? 'Stopping...' : 'Stop')}
            </ComposerCover>
          ) : null
        }
      />
    </View>
  );
}

const styles = StyleSheet.create({ foot: { paddingBottom: 25 } });
