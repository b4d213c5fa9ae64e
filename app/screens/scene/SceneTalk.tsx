/*
 * Shows the conversation of a scene, starting with its description and ending with a status row
 * while the model is busy. ChatLines calls row for each line, and Line adds the look of the
 * speaker and, for finished messages, the actions. Those actions go to the chat, or to the view
 * when they open an overlay.
 */
import { memo, useCallback } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { type } from '../../../design/theme.ts';
import { ChatLines } from '../../components/message/ChatLines.tsx';
import { ChatMsgComponent, type ChatMsgProps } from '../../components/message/ChatMsgComponent.tsx';
import { Thinking } from '../../components/message/Thinking.tsx';
import { useStreamingReply } from '../../components/message/useStreamingReply.ts';
import { t } from '../../i18n/translation.ts';
import { isNarrator, NARRATOR_PARTICIPANT } from '../../services/chat/scene/script.ts';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';
import type { ChatMessage } from '../../services/chat/turns/ChatState.ts';
import { withoutResults } from '../../services/chat/turns/replyMarks.ts';
import { shortNameAmong } from '../../services/utils/text.ts';
import { colourOf, type SceneView } from './SceneView.ts';

export function SceneTalk({ view }: { view: SceneView }) {
  const { chat } = view;
  const busy = useStore(chat.store, ({ phase }) => isModelsTurn(phase));
  const sceneDesc = useStore(chat.store, (state) => state.sceneDesc);
  // Entries run from newest to oldest, so the last one is the oldest. With no entries this is
  // undefined.
  const oldest = useStore(chat.store, ({ entries }) => entries.at(-1)?.key);
  // Line receives the result of the comparison, not the oldest key itself. When that key changes,
  // memo can therefore skip the lines whose answer is still the same.
  const row = useCallback(
    (key: string, entry: ChatMessage | null, isNewest: boolean) => (
      <Line key={key} view={view} entry={entry} isNewest={isNewest} isOldest={key === oldest} />
    ),
    [view, oldest],
  );
  return (
    <ChatLines
      chat={chat}
      row={row}
      beginning={<ChatMsgComponent isTold charName={t('Scene')} message={withoutResults(`[${sceneDesc}]`, 0)} />}
      below={<View style={styles.status}>{busy ? <Thinking store={chat.store} /> : null}</View>}
    />
  );
}

interface Props {
  view: SceneView;
  /** Null for the line that is being written: the row subscribes to it. */
  entry: ChatMessage | null;
  isNewest: boolean;
  isOldest: boolean;
}

/** One line of a speaker or the narrator. */
const Line = memo(function Line({ view, entry, isNewest, isOldest }: Props) {
  const { chat } = view;
  // The hook must run for finished lines too, so it is switched by its argument and not by a
  // condition. A row without an entry draws nothing until there is a reply.
  const line = useStreamingReply(chat.store, !entry) ?? entry;
  if (!line) return null;
  const { key, characterId } = line;
  // A reply that is still being written has no entry, so it gets no actions. The oldest message
  // can be deleted or spoken but not edited.
  const actions: Partial<ChatMsgProps> = entry
    ? {
        chatHistoryEntry: entry,
        // Reads the phase at the moment of the call. A subscription would render each line again
        // at every change of phase.
        getPhase: () => chat.store.getState().phase,
        onEdit: isOldest ? undefined : () => view.edit(entry, entry.message),
        onDelete: () => void chat.deleteChatMsg(key),
        onTTS: (text) => chat.queueTTS(text, characterId),
        isSpeaking: () => chat.isSpeaking(),
        onStopSpeaking: () => chat.stopSpeaking(),
      }
    : {};
  return (
    <ChatMsgComponent
      {...actions}
      {...lookOf(view, characterId)}
      message={withoutResults(line.displayMsg ?? line.message, 0)}
      isGrowing={!entry}
      alwaysShowActionButtons={isNewest}
      lorebookContext={line.lorebookContext}
      onViewLorebookContext={(text) => view.show({ kind: 'lorebook', text })}
    />
  );
});

/** For speakers who have left the scene, only the name is known. */
function lookOf(
  { chat }: SceneView,
  speakerId: string,
): Pick<ChatMsgProps, 'charName' | 'userImg' | 'fill' | 'isTold'> {
  // The narrator is handled first, with a fixed name and picture, and is never looked up among the
  // participants.
  if (isNarrator(speakerId)) return { charName: t('Narrator'), userImg: NARRATOR_PARTICIPANT.imageName, isTold: true };
  const { participants } = chat.params;
  // For a speaker who has left, findIndex gives -1 and participants[-1] is undefined. The name
  // then comes from the store's names, or is the id itself if there is none.
  const place = participants.findIndex(({ id }) => id === speakerId);
  const speaker = participants[place];
  const name = speaker?.charCard.data.name ?? String(chat.store.getState().names[speakerId] ?? speakerId);
  const names = participants.map(({ charCard }) => charCard.data.name);
  const charName = shortNameAmong(name, names);
  if (!speaker) return { charName };
  // The colour depends on the speaker's place in the list, not on the id, so reordering
  // participants would change the colours.
  return { charName, userImg: speaker.imageName, fill: colourOf(place) };
}

const styles = StyleSheet.create({
  // The height stays when the text disappears, so that the finished line doesn't move.
  status: { marginLeft: 30, minHeight: type.small.lineHeight },
});
