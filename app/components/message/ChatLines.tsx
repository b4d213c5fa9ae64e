import { type ReactElement, type ReactNode, startTransition, useEffect, useMemo, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import type { StoreApi } from 'zustand/vanilla';
import { space } from '../../../design/theme.ts';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';
import type { ChatMessage, ChatState } from '../../services/chat/turns/ChatState.ts';
import { Spinner } from '../pictures/Spinner.tsx';
import { MessageScroller, type ScrollerHandle } from './MessageScroller.web.tsx';

interface Chat {
  store: StoreApi<ChatState>;
  loadOlder(): Promise<void>;
  setReadingOlder(isReading: boolean): void;
}

interface Props {
  chat: Chat;
  /** `entry` is null for the message that is being written: its row subscribes to that. `isNewest`: nothing is below it. */
  row: (key: string, entry: ChatMessage | null, isNewest: boolean) => ReactElement;
  /** Above the first message. */
  beginning?: ReactNode;
  below?: ReactNode;
  /** There is no header over the top of the list. */
  inCard?: boolean;
}

const FIRST_ROWS = 9;
/** More rows than messages, so that new messages don't remove old ones from the list. */
const NEW_ROWS = 10;

const SPINNER = 20;

/** The messages of any kind of chat. While a reply is being written, only its own row is drawn again. */
export function ChatLines({ chat, row, beginning, below, inCard }: Props) {
  const talk = useRef<ScrollerHandle>(null);
  const entries = useStore(chat.store, (state) => state.entries);
  const growing = useStore(chat.store, (state) => state.streaming?.key);
  const hasOlder = useStore(chat.store, (state) => state.hasOlder);
  const busy = useStore(chat.store, ({ phase }) => isModelsTurn(phase));

  // The first rows fill the screen. The rest is drawn when there is time, which there isn't during a reply.
  const [rows, setRows] = useState(FIRST_ROWS);
  const { length } = entries;
  useEffect(() => {
    if (length <= rows) return;
    const draw = () => setRows(length + NEW_ROWS);
    if (busy) draw();
    else startTransition(draw);
  }, [length, rows, busy]);

  // Only once in each turn: the model may write several replies, and the user may be reading further up by then.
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
    <MessageScroller
      ref={talk}
      messages={messages}
      above={
        hasOlder ? (
          <View style={styles.older}>
            <Spinner size={SPINNER} />
          </View>
        ) : (
          beginning
        )
      }
      below={below}
      busy={busy}
      inCard={inCard}
      onNearOldest={hasOlder && length <= rows ? () => void chat.loadOlder() : undefined}
      onReadingOlder={(isReading) => chat.setReadingOlder(isReading)}
    />
  );
}

const styles = StyleSheet.create({
  // The spinner appears late. If the list grew then, the browser would stop a scrolling that has just begun.
  older: { height: SPINNER + 2 * space.l },
});
