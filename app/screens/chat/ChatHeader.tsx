import { StyleSheet, View } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { space } from '../../../design/theme.ts';
import type { ChatView } from '../../components/chat/ChatView.ts';
import { hasKeys } from '../../components/chat/hideKeyboard.web.ts';
import { useChat } from '../../components/chat/useChat.ts';
import { ChatTitle } from '../../components/message/ChatTitle.tsx';
import { openHistory } from '../../components/navigation/drawer.ts';
import { goBackOrHome } from '../../components/navigation/goBackOrHome.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';

interface Props {
  view: ChatView;
  navigation: ScreenProps<'ChatScreen'>['navigation'];
}

/** Glows after the character has recalled a memory. */
export function ChatHeader({ view, navigation }: Props) {
  const { session } = view;
  const name = useChat(view, (state) => state.chatName);
  const glows = useChat(view, (state) => state.memoryGlow);
  const isTalking = useChat(view, ({ voice }) => voice.isOn);
  const leave = () => {
    if (view.store.getState().selection) {
      view.stopSelecting();
      return;
    }
    session.leaveWithoutAsking();
    goBackOrHome(navigation)();
  };
  return (
    <ChatTitle
      title={name}
      onBack={leave}
      onRename={() => session.editChatHistoryGroupName()}
      glows={glows}
      isAway={isTalking}
      end={
        <View style={styles.buttons}>
          {hasKeys() ? (
            // Fingers pull the history over the chat.
            <IconButton
              icon="ph:clock-counter-clockwise"
              label="Chat history"
              hasBackground
              onPress={() => openHistory(navigation)}
            />
          ) : null}
          <IconButton
            icon="ph:dots-three-vertical"
            label="Menu"
            hasBackground
            onPress={() => view.show({ kind: 'menu' })}
          />
        </View>
      }
    />
  );
}

const styles = StyleSheet.create({ buttons: { flexDirection: 'row', gap: space.s } });
