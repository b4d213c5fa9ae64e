import { type ReactNode, useCallback, useMemo } from 'react';
import type { Character } from '../../models/characters/Character.ts';
import type { ChatMessage } from '../../services/chat/turns/ChatState.ts';
import { ChatLines } from '../message/ChatLines.tsx';
import type { ChatView } from './ChatView.ts';
import { MessageRow, type Speakers } from './MessageRow.tsx';
import { TurnStatus } from './TurnStatus.tsx';
import { useChat } from './useChat.ts';
import { useMessageColours } from './useMessageColours.ts';

interface Props {
  view: ChatView;
  character: Character;
  /** Above the first message. */
  beginning?: ReactNode;
  /** There is no header over the top of the list. */
  inCard?: boolean;
}

/** The messages of the chat with one character. */
export function Messages({ view, character, beginning, inCard }: Props) {
  const speakers = useSpeakers(view, character);
  const alternatives = useChat(view, (state) => state.alternatives);
  const chosenPage = useChat(view, (state) => state.chosenPage);
  const versions = useMemo(() => ({ isNewest: true, alternatives, chosenPage }), [alternatives, chosenPage]);
  // A first message of the character has no question before it, so there is nothing to regenerate.
  const hasVersions = useChat(view, ({ entries }) => entries.length > 1);
  const row = useCallback(
    (key: string, entry: ChatMessage | null, isNewest: boolean) => (
      <MessageRow
        key={key}
        view={view}
        speakers={speakers}
        entry={entry}
        isLast={isNewest}
        {...(isNewest && hasVersions && versions)}
      />
    ),
    [view, speakers, hasVersions, versions],
  );
  return (
    <ChatLines chat={view.session} row={row} beginning={beginning} below={<TurnStatus view={view} />} inCard={inCard} />
  );
}

function useSpeakers(view: ChatView, character: Character): Speakers {
  const userImage = useChat(view, (state) => state.userImage);
  const userColours = useMessageColours(useChat(view, (state) => state.userColours));
  const characterColours = useMessageColours(useChat(view, (state) => state.characterColours));
  const translator = useChat(view, (state) => state.messageTranslator);
  const engine = useChat(view, (state) => state.inferenceSettings);
  const paints = useChat(view, (state) => state.paints);
  // Subscribed here once, not in each of thousands of rows.
  const inProgressImage = useChat(view, (state) => state.inProgressImage);
  return useMemo(
    () => ({ character, userImage, userColours, characterColours, translator, engine, paints, inProgressImage }),
    [character, userImage, userColours, characterColours, translator, engine, paints, inProgressImage],
  );
}
