import { startTransition, useEffect, useMemo, useRef, useState } from 'react';
import { Talk, type TalkHandle } from '../../components/message/Talk.web.tsx';
import { Spinner } from '../../components/pictures/Spinner.tsx';
import type { Character } from '../../models/characters/Character.ts';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';
import type { ChatMessage } from '../../services/chat/turns/ChatState.ts';
import type { ChatView } from './ChatView.ts';
import { DisplayPrompt } from './DisplayPrompt.tsx';
import { MessageRow, type Speakers } from './MessageRow.tsx';
import { TurnStatus } from './TurnStatus.tsx';
import { useChat } from './useChat.ts';
import { useMessageColours } from './useMessageColours.ts';

interface Props {
  view: ChatView;
  character: Character;
}

const FIRST_ROWS = 9;
/** Messages that come below push none out above. */
const NEW_ROWS = 10;

/** The talk. While a reply grows, only its own row redraws. */
export function MessageList({ view, character }: Props) {
  const { session } = view;
  const talk = useRef<TalkHandle>(null);
  const entries = useChat(view, (state) => state.entries);
  const growing = useChat(view, (state) => state.streaming?.key);
  const hasOlder = useChat(view, (state) => state.hasOlder);
  const hasPrompt = useChat(view, (state) => Boolean(state.displayPrompt));
  const busy = useChat(view, ({ phase }) => isModelsTurn(phase));

  // What fills the screen comes first, the rest and older messages when there is time. A growing reply leaves none.
  const [rows, setRows] = useState(FIRST_ROWS);
  const { length } = entries;
  useEffect(() => {
    if (length <= rows) return;
    const draw = () => setRows(length + NEW_ROWS);
    if (busy) draw();
    else startTransition(draw);
  }, [length, rows, busy]);

  // Once a turn: agents may let the model write several replies, while the user reads further up.
  const isTurnSeen = useRef(false);
  useEffect(() => {
    if (busy && growing && !isTurnSeen.current) {
      talk.current?.scrollToNewest(session.store.getState().keepScrollAtBottom);
    }
    isTurnSeen.current = busy && (isTurnSeen.current || Boolean(growing));
  }, [busy, growing, session]);

  const speakers = useSpeakers(view, character);
  const alternatives = useChat(view, (state) => state.alternatives);
  const chosenPage = useChat(view, (state) => state.chosenPage);
  const versions = useMemo(() => ({ isNewest: true, alternatives, chosenPage }), [alternatives, chosenPage]);
  const messages = useMemo(() => {
    const row = (key: string, entry: ChatMessage | null, more?: typeof versions) => (
      <MessageRow key={key} view={view} speakers={speakers} entry={entry} {...more} />
    );
    const shown = entries.slice(0, rows);
    // A first word of the character answers nothing that could be answered again.
    const hasVersions = !growing && entries.length > 1;
    const done = shown
      .map((entry, index) => row(entry.key, entry, index === 0 && hasVersions ? versions : undefined))
      .reverse();
    return growing ? [...done, row(growing, null)] : done;
  }, [entries, rows, growing, versions, view, speakers]);

  return (
    <Talk
      ref={talk}
      messages={messages}
      above={hasOlder ? <Spinner size={20} /> : hasPrompt ? <DisplayPrompt view={view} character={character} /> : null}
      below={<TurnStatus view={view} />}
      busy={busy}
      onNearOldest={hasOlder && length <= rows ? () => session.loadOlder() : undefined}
      onReadingOlder={(isReading) => session.setReadingOlder(isReading)}
    />
  );
}

function useSpeakers(view: ChatView, character: Character): Speakers {
  const userImage = useChat(view, (state) => state.userImage);
  const userColours = useMessageColours(useChat(view, (state) => state.userColours));
  const characterColours = useMessageColours(useChat(view, (state) => state.characterColours));
  return useMemo(
    () => ({ character, userImage, userColours, characterColours }),
    [character, userImage, userColours, characterColours],
  );
}
