import { type ReactElement, type ReactNode, startTransition, useEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { StoreApi } from 'zustand/vanilla';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';
import type { ChatMessage, ChatState } from '../../services/chat/turns/ChatState.ts';
import { Spinner } from '../pictures/Spinner.tsx';
import { Talk, type TalkHandle } from './Talk.web.tsx';

interface Chat {
  store: StoreApi<ChatState>;
  /** Neither is asked of a chat that lives in memory alone. */
  loadOlder?(): Promise<void>;
  setReadingOlder?(isReading: boolean): void;
}

interface Props {
  chat: Chat;
  /** Null is the message that is being written: its row follows it by itself. Below the newest stands nothing. */
  row: (key: string, entry: ChatMessage | null, isNewest: boolean) => ReactElement;
  /** Above the first message. */
  beginning?: ReactNode;
  below?: ReactNode;
  /** No header floats over its top. */
  inCard?: boolean;
}

const FIRST_ROWS = 9;
/** Messages that come below push none out above. */
const NEW_ROWS = 10;

/** The messages of any chat. While one grows, only its own row redraws. */
export function ChatLines({ chat, row, beginning, below, inCard }: Props) {
  const talk = useRef<TalkHandle>(null);
  const entries = useStore(chat.store, (state) => state.entries);
  const growing = useStore(chat.store, (state) => state.streaming?.key);
  const hasOlder = useStore(chat.store, (state) => state.hasOlder);
  const busy = useStore(chat.store, ({ phase }) => isModelsTurn(phase));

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
      talk.current?.scrollToNewest(chat.store.getState().keepScrollAtBottom);
    }
    isTurnSeen.current = busy && (isTurnSeen.current || Boolean(growing));
  }, [busy, growing, chat]);

  const messages = useMemo(() => {
    const shown = entries.slice(0, rows);
    const done = shown.map((entry, index) => row(entry.key, entry, index === 0 && !growing)).reverse();
    return growing ? [...done, row(growing, null, false)] : done;
  }, [entries, rows, growing, row]);

  return (
    <Talk
      ref={talk}
      messages={messages}
      above={hasOlder ? <Spinner size={20} /> : beginning}
      below={below}
      busy={busy}
      inCard={inCard}
      onNearOldest={hasOlder && length <= rows ? () => void chat.loadOlder?.() : undefined}
      onReadingOlder={(isReading) => chat.setReadingOlder?.(isReading)}
    />
  );
}
