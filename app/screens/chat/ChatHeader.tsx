import { StyleSheet, View } from 'react-native';
import { IconButton } from '../../components/controls/IconButton.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { Text } from '../../components/text/Text.tsx';
import { colour, elevation, radius, space } from '../../components/theme/theme.ts';
import { shortenString } from '../../services/utils/text.ts';
import type { ChatView } from './ChatView.ts';
import { useChat } from './useChat.ts';

const NAME_LENGTH = 20;

interface Props {
  view: ChatView;
  navigation: ScreenProps<'ChatScreen'>['navigation'];
}

/** Floats over the talk. It glows once the character has remembered something. */
export function ChatHeader({ view, navigation }: Props) {
  const { session } = view;
  const name = useChat(view, (state) => state.chatName);
  const glows = useChat(view, (state) => state.memoryGlow);
  const tone = glows ? colour.primary : colour.text;
  const leave = () => {
    if (view.store.getState().selection) {
      view.stopSelecting();
      return;
    }
    session.leaveWithoutAsking();
    if (navigation.canGoBack()) navigation.goBack();
    else navigation.replace('WelcomeScreen', {});
  };
  return (
    <View style={styles.header}>
      <View style={[styles.title, glows && styles.glowing]}>
        <IconButton icon="ph:caret-left" label="Back" color={tone} onPress={leave} />
        <Text as="label" role="heading" aria-level={1} numberOfLines={1} style={[styles.name, { color: tone }]}>
          {shortenString(name, NAME_LENGTH)}
        </Text>
        <IconButton
          icon="ph:pencil-simple"
          label="Rename"
          size={18}
          color={glows ? colour.primary : colour.muted}
          onPress={() => session.editChatHistoryGroupName()}
        />
      </View>
      <IconButton icon="ph:dots-three-vertical" label="Menu" backed onPress={() => view.show({ kind: 'menu' })} />
    </View>
  );
}

const styles = StyleSheet.create({
  header: {
    position: 'absolute',
    top: space.m,
    left: space.m,
    right: space.m,
    flexDirection: 'row',
    justifyContent: 'space-between',
    gap: space.m,
    pointerEvents: 'box-none',
  },
  title: {
    flexShrink: 1,
    flexDirection: 'row',
    alignItems: 'center',
    borderRadius: radius.full,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
    ...elevation.card,
  },
  glowing: { borderColor: colour.tintLine, boxShadow: `0 0 16px ${colour.tintLine}` },
  name: { flexShrink: 1 },
});
