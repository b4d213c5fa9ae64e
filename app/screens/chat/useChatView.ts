import { useEffect, useState } from 'react';
import { ChatView } from '../../components/chat/ChatView.ts';
import { fulfilRequest } from '../../components/navigation/fulfilRequest.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { useExitQuestion } from '../../components/navigation/useExitQuestion.ts';
import { ChatSession } from '../../services/chat/session/ChatSession.ts';
import { type ChatSnapshot, takeSnapshot } from '../../services/chat/session/chatSnapshot.ts';

interface Reading {
  /** Of the same chat, before. */
  snapshot?: ChatSnapshot;
  onReload: (snapshot: ChatSnapshot) => void;
}

/** The session behind the screen, from its first moment to its last. */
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
        if (!isReload) return fulfilRequest(request, navigation);
        // The same chat is read where it stands: nothing slides in.
        const reload = () => {
          navigation.setParams(request.params);
          onReload(takeSnapshot(opened.store.getState()));
        };
        if (!opened.holdsLeaving(reload)) reload();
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
      // Nobody is listened to who doesn't see it.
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

  useExitQuestion(navigation, session);
  return view;
}
