import { useIsFocused } from '@react-navigation/native';
import { useStore } from 'zustand';
import { ChatActions } from '../../components/chat/ChatActions.tsx';
import type { ChatView } from '../../components/chat/ChatView.ts';
import { useChat } from '../../components/chat/useChat.ts';
import type { TileProps } from '../../components/controls/Tile.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { tell } from '../../services/utils/alerts.ts';

/** The other screen has opened by then. */
const TELL_AFTER_MS = 200;

interface Props {
  view: ChatView;
  navigation: ScreenProps<'ChatScreen'>['navigation'];
}

/** Attachments, and settings for the next replies. */
export function ActionsSheet({ view, navigation }: Props) {
  const { session } = view;
  const isFocused = useIsFocused();
  const showsPrompts = useStore(view.store, (state) => state.showsQuickPrompts);
  const hasPrompts = useChat(view, (state) => state.quickPrompts.length > 0);
  const hasInstruction = useChat(view, (state) => state.instruction !== '');
  const isPushToTalk = useChat(view, ({ voice }) => voice.isPushToTalk);
  const isTalking = useChat(view, ({ voice }) => voice.isOn);
  const speaksResponses = useChat(view, ({ voice }) => voice.speaksResponses);
  const close = () => view.close('actions');

  const toggleQuickPrompts = () => {
    close();
    if (hasPrompts) {
      view.showQuickPrompts(!showsPrompts);
      return;
    }
    navigation.navigate('BrowseAppsScreen', { showApp: 'QuickActionsAppScreen' });
    setTimeout(() => {
      tell(
        'Quick Prompts',
        'This character does not have any quick prompts defined. Please add some in the Quick Prompts mini-app.',
      );
    }, TELL_AFTER_MS);
  };

  const talk = (step: Parameters<typeof session.talk>[0]) => () => {
    close();
    session.talk(step);
  };

  const tiles: TileProps[] = [
    {
      icon: 'ph:microphone',
      label: 'Push to Talk',
      on: isPushToTalk,
      onPress: talk((voice) => voice.togglePushToTalkMode()),
    },
    {
      icon: 'ph:lightning',
      label: 'Quick Prompts',
      on: showsPrompts,
      disabled: isTalking,
      onPress: toggleQuickPrompts,
    },
    {
      icon: 'ph:speaker-high',
      label: 'Speak Responses',
      on: speaksResponses,
      onPress: talk((voice) => voice.toggleTTSMode()),
    },
    {
      icon: 'ph:note-pencil',
      label: 'Add Instruction',
      on: hasInstruction,
      onPress: () => view.show({ kind: 'instruction' }),
    },
  ];
  // It stays open while another screen covers the chat, but must not be drawn over that.
  return isFocused ? <ChatActions view={view} more={tiles} /> : null;
}
