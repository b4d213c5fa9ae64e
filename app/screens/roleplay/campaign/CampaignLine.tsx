import { memo } from 'react';
import { ChatMsgComponent } from '../../../components/message/ChatMsgComponent.tsx';
import { useStreamingReply } from '../../../components/message/useStreamingReply.ts';
import type { CampaignChat } from '../../../services/chat/campaign/CampaignChat.ts';
import { findParticipant, USER, withoutName } from '../../../services/chat/campaign/seenBy.ts';
import type { ChatMessage } from '../../../services/chat/turns/ChatState.ts';
import { withoutResults } from '../../../services/chat/turns/replyMarks.ts';

interface Props {
  game: CampaignChat;
  /** Null for the line that is being written: the row subscribes to it. */
  entry: ChatMessage | null;
  /** Its action buttons are always visible. */
  isNewest: boolean;
}

/** One message of the game. */
export const CampaignLine = memo(function CampaignLine({ game, entry, isNewest }: Props) {
  const line = useStreamingReply(game.store, !entry) ?? entry;
  if (!line) return null;
  const { id, name } = findParticipant(game.participants, Number(line.characterId));
  return (
    <ChatMsgComponent
      message={withoutResults(withoutName(name, line.message), 0)}
      charName={name}
      isMine={id === USER}
      isGrowing={!entry}
      alwaysShowActionButtons={isNewest}
    />
  );
});
