import { useEffect, useState } from 'react';
import { SafeAreaView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { IconButton } from '../../components/controls/IconButton.tsx';
import { ChatBgVideoPlayer } from '../../components/message/ChatBgVideoPlayer.web.tsx';
import { ChatTitle } from '../../components/message/ChatTitle.tsx';
import { PerformanceBox } from '../../components/message/PerformanceBox.tsx';
import { disableDrawerOnEntry } from '../../components/navigation/drawer.ts';
import { fulfilRequest } from '../../components/navigation/fulfilRequest.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { useExitQuestion } from '../../components/navigation/useExitQuestion.ts';
import { wayBack } from '../../components/navigation/wayBack.ts';
import { Cover } from '../../components/pictures/Cover.tsx';
import { FadeInImageBackground } from '../../components/pictures/FadeInImageBackground.tsx';
import { colour } from '../../components/theme/theme.ts';
import { SceneChat } from '../../services/chat/scene/SceneChat.ts';
import { SceneComposer } from './SceneComposer.tsx';
import { SceneOverlays } from './SceneOverlays.tsx';
import { SceneTalk } from './SceneTalk.tsx';
import { SceneView } from './SceneView.ts';
import { SpeakerRow } from './SpeakerRow.tsx';

/** The route may be given another scene while it shows. */
export default function GroupChatScreen(props: ScreenProps<'GroupChatScreen'>) {
  return <Scene key={props.route.params.sessionId} {...props} />;
}

function Scene({ navigation, route }: ScreenProps<'GroupChatScreen'>) {
  const [view] = useState(
    () => new SceneView(new SceneChat(route.params, { onRequest: (request) => fulfilRequest(request, navigation) })),
  );
  const { chat } = view;
  useEffect(() => {
    void chat.open();
    return () => void chat.close();
  }, [chat]);
  useEffect(() => navigation.addListener('focus', () => void chat.comeBack()), [chat, navigation]);
  useEffect(() => disableDrawerOnEntry(navigation), [navigation]);
  useExitQuestion(navigation, chat);

  const title = useStore(chat.store, (state) => state.chatName);
  const mend = (lack: 'model' | 'mini-app' | undefined) => {
    // Documents are found with the model of the memory.
    if (lack === 'mini-app') navigation.navigate('BrowseAppsScreen', { showApp: 'LongTermMemoryScreen' });
    else navigation.navigate('InferenceSettingsScreen');
  };
  const leave = () => {
    chat.leaveWithoutAsking();
    wayBack(navigation)();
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
            <IconButton icon="ph:dots-three-vertical" label="Menu" backed onPress={() => view.show({ kind: 'menu' })} />
          }
        />
        <PerformanceBox store={chat.store} />
        <SpeakerRow chat={chat} />
        <SceneComposer view={view} onMend={mend} />
      </SafeAreaView>
      <SceneOverlays view={view} />
    </View>
  );
}

/** Where it takes place, darkened behind the talk. */
function Stage({ chat }: { chat: SceneChat }) {
  const background = useStore(chat.store, (state) => state.background);
  const video = useStore(chat.store, (state) => state.backgroundVideo);
  return (
    <>
      <FadeInImageBackground source={background} fallback="dark_bg.jpg" />
      {video ? <ChatBgVideoPlayer videoUri={video} /> : null}
      <Cover opacity={0.7} />
    </>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colour.background, overflow: 'hidden' },
  content: { flex: 1 },
});
