/*
 * Runs the chat screen for a scene with several speakers. A SceneView wraps the SceneChat and is
 * shared by the message list, the composer and the overlays: the chat holds the conversation, and
 * the view adds what is shown on top of it, such as the menu. A button in one part can thus open
 * an overlay that another part draws. The chat is opened on mount, told about each return of
 * focus, and closed on unmount.
 */
import { useEffect, useState } from 'react';
import { SafeAreaView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { IconButton } from '../../../design/IconButton.tsx';
import { colour } from '../../../design/theme.ts';
import { ChatBgVideoPlayer } from '../../components/message/ChatBgVideoPlayer.web.tsx';
import { ChatTitle } from '../../components/message/ChatTitle.tsx';
import { PerformanceBox } from '../../components/message/PerformanceBox.tsx';
import { disableDrawerOnEntry } from '../../components/navigation/drawer.ts';
import { goBackOrHome } from '../../components/navigation/goBackOrHome.ts';
import { openRequestedScreen } from '../../components/navigation/openRequestedScreen.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { useExitConfirmation } from '../../components/navigation/useExitConfirmation.ts';
import { DarkOverlay } from '../../components/pictures/DarkOverlay.tsx';
import { FadeInImageBackground } from '../../components/pictures/FadeInImageBackground.tsx';
import { SceneChat } from '../../services/chat/scene/SceneChat.ts';
import { SceneComposer } from './SceneComposer.tsx';
import { SceneOverlays } from './SceneOverlays.tsx';
import { SceneTalk } from './SceneTalk.tsx';
import { SceneView } from './SceneView.ts';
import { SpeakerRow } from './SpeakerRow.tsx';

/** The `key` changes when the route gets another scene. */
export default function GroupChatScreen(props: ScreenProps<'GroupChatScreen'>) {
  // Scene creates its chat only once per mount. Without the changing key, a route with another
  // session would go on showing the old conversation.
  return <Scene key={props.route.params.sessionId} {...props} />;
}

function Scene({ navigation, route }: ScreenProps<'GroupChatScreen'>) {
  // Held in state for its lazy initialiser: the view and its chat are built at the first render
  // and stay the same objects until Scene unmounts.
  const [view] = useState(
    () =>
      new SceneView(
        new SceneChat(route.params, { onRequest: (request) => openRequestedScreen(request, navigation, route.key) }),
      ),
  );
  const { chat } = view;
  // This depends on chat alone, so renders caused by a new title don't close and open the
  // conversation again.
  useEffect(() => {
    void chat.open();
    return () => void chat.close();
  }, [chat]);
  useEffect(() => navigation.addListener('focus', () => void chat.comeBack()), [chat, navigation]);
  useEffect(() => disableDrawerOnEntry(navigation), [navigation]);
  useExitConfirmation(navigation, chat);

  const title = useStore(chat.store, (state) => state.chatName);
  // The chat is told before the navigation starts, because useExitConfirmation watches this screen
  // with the same chat. goBackOrHome only returns the handler, hence the second pair of brackets.
  const leave = () => {
    chat.leaveWithoutAsking();
    goBackOrHome(navigation)();
  };
  return (
    <View style={styles.screen}>
      <Stage chat={chat} />
      <SafeAreaView style={styles.content}>
        <SceneTalk view={view} />
        <ChatTitle
          title={title}
          onBack={leave}
          onRename={() => void chat.editChatHistoryGroupName()}
          end={
            <IconButton
              icon="ph:dots-three-vertical"
              label="Menu"
              hasBackground
              onPress={() => view.show({ kind: 'menu' })}
            />
          }
        />
        <PerformanceBox store={chat.store} />
        <SpeakerRow chat={chat} />
        <SceneComposer view={view} navigation={navigation} />
      </SafeAreaView>
      <SceneOverlays view={view} />
    </View>
  );
}

/** Background picture or video, darkened. */
function Stage({ chat }: { chat: SceneChat }) {
  // The order below is the order of the layers. The video lies over the picture, which stays
  // mounted underneath, and the dark overlay covers both.
  const background = useStore(chat.store, (state) => state.background);
  const video = useStore(chat.store, (state) => state.backgroundVideo);
  return (
    <>
      <FadeInImageBackground source={background} fallback="dark_bg.jpg" />
      {video ? <ChatBgVideoPlayer videoUri={video} /> : null}
      <DarkOverlay opacity={0.7} />
    </>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colour.background, overflow: 'hidden' },
  content: { flex: 1 },
});
