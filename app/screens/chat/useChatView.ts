import { useEffect, useState } from 'react';
import { ChatView } from '../../components/chat/ChatView.ts';
import { openRequestedScreen } from '../../components/navigation/openRequestedScreen.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { useExitConfirmation } from '../../components/navigation/useExitConfirmation.ts';
import { ChatSession } from '../../services/chat/session/ChatSession.ts';
import { type ChatSnapshot, takeSnapshot } from '../../services/chat/session/chatSnapshot.ts';

interface Reading {
  /** The same chat, before it was reloaded. */
  snapshot?: ChatSnapshot;
  onReload: (snapshot: ChatSnapshot, keepsFocus?: boolean) => void;
}

/** Creates the session, and closes it with the screen. */
export function useChatView(
  { route, navigation }: ScreenProps<'ChatScreen'>,
  { snapshot, onReload }: Reading,
): ChatView {
  const [view] = useState(() => {
    const opened = new ChatSession({
      params: route.params,
      snapshot,
      onRequest: (request) => {
        const isReload =
          request.kind === 'replace' &&
          request.screen === 'ChatScreen' &&
          request.params.sessionId === route.params.sessionId;
        if (!isReload) return openRequestedScreen(request, navigation, route.key);
        // The same chat is reloaded in place, without a transition.
        const reload = () => {
          navigation.setParams(request.params);
          onReload(takeSnapshot(opened.store.getState()), request.keepsFocus);
        };
        if (!opened.preventsLeaving(reload)) reload();
      },
    });
    return new ChatView(opened);
  });
  const { session } = view;

  useEffect(() => {
    session.open();
    return () => void session.close();
  }, [session]);

  useEffect(() => {
    let wasAway = false;
    const stopBlur = navigation.addListener('blur', () => {
      wasAway = true;
      // The microphone must not be on in the background.
      if (session.store.getState().voice.isOn) session.talk((voice) => voice.pauseVoiceChatMode());
    });
    const stopFocus = navigation.addListener('focus', () => {
      if (wasAway) session.comeBack();
    });
    return () => {
      stopBlur();
      stopFocus();
    };
  }, [session, navigation]);

  useExitConfirmation(navigation, session);
  return view;
}
