import { useEffect, useState } from 'react';
import { ChatView } from '../../components/chat/ChatView.ts';
import { openRequestedScreen } from '../../components/navigation/openRequestedScreen.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { useExitConfirmation } from '../../components/navigation/useExitConfirmation.ts';
import type { ChatScreenParams } from '../../services/chat/ChatScreenParams.ts';
import { ChatSession } from '../../services/chat/session/ChatSession.ts';
import { takeSnapshot } from '../../services/chat/session/chatSnapshot.ts';

interface Shown {
  view: ChatView;
  /** How often the chat has been reloaded. */
  reloads: number;
  /** The focus stays where it was before the reload. */
  keepsFocus?: boolean;
}

/** Creates the session, and closes it with the screen. */
export function useChatView({ route, navigation }: ScreenProps<'ChatScreen'>): Shown {
  const create = (params: ChatScreenParams, before?: Shown): Shown => {
    const session = new ChatSession({
      params,
      snapshot: before && takeSnapshot(before.view.session.store.getState()),
      onRequest: (request) => {
        const isReload =
          request.kind === 'replace' &&
          request.screen === 'ChatScreen' &&
          request.params.sessionId === params.sessionId;
        if (!isReload) return openRequestedScreen(request, navigation, route.key);
        // The same chat is reloaded in place, without a transition.
        const reload = () => {
          navigation.setParams(request.params);
          setShown({ ...create(request.params, created), keepsFocus: request.keepsFocus });
        };
        if (!session.preventsLeaving(reload)) reload();
      },
    });
    const created = { view: new ChatView(session), reloads: before ? before.reloads + 1 : 0 };
    return created;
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
