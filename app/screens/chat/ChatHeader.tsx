import type { ChatView } from '../../components/chat/ChatView.ts';
import { useChat } from '../../components/chat/useChat.ts';
import { IconButton } from '../../components/controls/IconButton.tsx';
import { ChatTitle } from '../../components/message/ChatTitle.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { wayBack } from '../../components/navigation/wayBack.ts';

interface Props {
  view: ChatView;
  navigation: ScreenProps<'ChatScreen'>['navigation'];
}

/** Floats over the talk. It glows once the character has remembered something. */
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
    wayBack(navigation)();
  };
  return (
    <ChatTitle
      title={name}
      onBack={leave}
      onRename={() => session.editChatHistoryGroupName()}
      glows={glows}
      isAway={isTalking}
      end={<IconButton icon="ph:dots-three-vertical" label="Menu" backed onPress={() => view.show({ kind: 'menu' })} />}
    />
  );
}
