import { useEffect, useState } from 'react';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { useTranslation } from '../../components/text/Translation.tsx';
import { ChatSession } from '../../services/chat/session/ChatSession.ts';
import type { ChatSessionState } from '../../services/chat/session/ChatSessionState.ts';
import type { ScreenRequest } from '../../services/chat/turns/ScreenRequest.ts';
import { LinkService } from '../../services/links/LinkService.ts';
import { ChatView } from './ChatView.ts';

type Navigation = ScreenProps<'ChatScreen'>['navigation'];

/** How a chat looked when it was to be read anew, and its engine. */
export type Seen = Partial<ChatSessionState>;

/** What stays until the messages have been read again. */
const KEPT = [
  'inferenceSettings',
  'entries',
  'displayPrompt',
  'userImage',
  'userColours',
  'characterColours',
  'background',
  'coverOpacity',
] as const;

const look = (state: ChatSessionState): Seen => Object.fromEntries(KEPT.map((part) => [part, state[part]]));

interface Reading {
  /** Of the same chat, before. */
  seen?: Seen;
  readAnew: (seen: Seen) => void;
}

/** The session behind the screen, from its first moment to its last. */
export function useChatView({ route, navigation }: ScreenProps<'ChatScreen'>, { seen, readAnew }: Reading): ChatView {
  const { t } = useTranslation();
  const [translated] = useState({ t });
  useEffect(() => {
    translated.t = t;
  }, [translated, t]);

  const [view] = useState(() => {
    const opened = new ChatSession({
      params: route.params,
      lastEngine: seen?.inferenceSettings,
      translate: (text) => translated.t(text),
      onRequest: (request) => {
        if (!('params' in request) || request.params.sessionId !== route.params.sessionId)
          return fulfil(request, navigation);
        // The same chat is read where it stands: nothing slides in.
        const reload = () => {
          navigation.setParams(request.params);
          readAnew(look(opened.store.getState()));
        };
        if (!opened.holdsLeaving(reload)) reload();
      },
    });
    if (seen) opened.store.setState(seen);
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
    });
    const stopFocus = navigation.addListener('focus', () => {
      if (wasAway) session.comeBack();
    });
    return () => {
      stopBlur();
      stopFocus();
    };
  }, [session, navigation]);

  useEffect(
    () =>
      navigation.addListener('beforeRemove', (event) => {
        if (session.holdsLeaving(() => navigation.dispatch(event.data.action))) event.preventDefault();
      }),
    [session, navigation],
  );
  return view;
}

function fulfil(request: ScreenRequest, navigation: Navigation): void | Promise<void> {
  if (request.kind === 'open link') return LinkService.openLink(request.link, navigation);
  if (request.kind === 'open') navigation.navigate(request.screen);
  else if (request.screen === 'ChatScreen') navigation.replace(request.screen, request.params);
  else navigation.replace(request.screen);
}
