import { useEffect, useState } from 'react';
import { ChatView } from '../../components/chat/ChatView.ts';
import { openRequestedScreen } from '../../components/navigation/openRequestedScreen.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { useExitConfirmation } from '../../components/navigation/useExitConfirmation.ts';
import type { ChatScreenParams } from '../../services/chat/ChatScreenParams.ts';
import { ChatSession } from '../../services/chat/session/ChatSession.ts';
import { type ChatSnapshot, takeSnapshot } from '../../services/chat/session/chatSnapshot.ts';

interface Shown {
  view: ChatView;
  /** How often the chat has been reloaded. */
  reloads: number;
  /** The focus stays where it was before the reload. */
  keepsFocus?: boolean;
}

/** Creates the session, and closes it with the screen. */
export function useChatView({ route, navigation }: ScreenProps<'ChatScreen'>): Shown {
  const create = (params: ChatScreenParams, reloads = 0, snapshot?: ChatSnapshot): Shown => {
    const opened = new ChatSession({
      params,
      snapshot,
      onRequest: (request) => {
        const isReload =
          request.kind === 'replace' &&
          request.screen === 'ChatScreen' &&
          request.params.sessionId === params.sessionId;
        if (!isReload) return openRequestedScreen(request, navigation, route.key);
        // The same chat is reloaded in place, without a transition.
        const reload = () => {
          navigation.setParams(request.params);
          const reloaded = create(request.params, reloads + 1, takeSnapshot(opened.store.getState()));
          setShown({ ...reloaded, keepsFocus: request.keepsFocus });
        };
        if (!opened.preventsLeaving(reload)) reload();
      },
    });
    const view = new ChatView(opened);
    return { view, reloads };
  };
  const [shown, setShown] = useState(() => create(route.params));
  const { session } = shown.view;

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

  const { defaultInput } = route.params;
  useEffect(() => {
    if (!defaultInput) return;
    // The draft holds what has changed, or it is sent: it must not come again when the screen is opened anew.
    return session.store.subscribe(({ inputText }) => {
      if (inputText !== defaultInput) navigation.setParams({ defaultInput: null });
    });
  }, [session, navigation, defaultInput]);

  useExitConfirmation(navigation, session);
  return shown;
}
