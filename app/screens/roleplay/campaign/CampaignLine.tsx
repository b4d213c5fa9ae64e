import { memo } from 'react';
import { ChatMsgComponent } from '../../../components/message/ChatMsgComponent.tsx';
import { useGrowing } from '../../../components/message/useGrowing.ts';
import type { CampaignChat } from '../../../services/chat/campaign/CampaignChat.ts';
import { find, USER, withoutName } from '../../../services/chat/campaign/seenBy.ts';
import type { ChatMessage } from '../../../services/chat/turns/ChatState.ts';

interface Props {
  game: CampaignChat;
  /** Null for the line that is being written: it follows by itself. */
  entry: ChatMessage | null;
  /** It shows what can be done with it. */
  isNewest: boolean;
}

/** What one at the table says. */
export const CampaignLine = memo(function CampaignLine({ game, entry, isNewest }: Props) {
  const line = useGrowing(game.store, !entry) ?? entry;
  if (!line) return null;
  const { id, name } = find(game.participants, Number(line.characterId));
  return (
    <ChatMsgComponent
      message={withoutName(name, line.message)}
      charName={name}
      isMine={id === USER}
      isGrowing={!entry}
      alwaysShowActionButtons={isNewest}
    />
  );
});
