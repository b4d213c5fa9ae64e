import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import type { Character } from '../../models/characters/Character.ts';
import { chatImageAddress } from '../../services/chat/session/chatImages.ts';
import { paints } from '../../services/chat/session/Painting.ts';
import type { ChatMessage } from '../../services/chat/turns/ChatState.ts';
import type { MarkdownStyles } from '../Markdown/styles.ts';
import { ChatMsgComponent, type ChatMsgProps } from '../message/ChatMsgComponent.tsx';
import { Pages } from '../message/Pages.web.tsx';
import { useGrowing } from '../message/useGrowing.ts';
import { useTranslation } from '../text/Translation.tsx';
import { radius, shade, space } from '../theme/theme.ts';
import type { ChatView } from './ChatView.ts';

/** How the chat's speakers look. */
export interface Speakers {
  character: Character;
  userImage: string | null;
  userColours: MarkdownStyles | undefined;
  characterColours: MarkdownStyles | undefined;
  translator: ChatMsgProps['translatorService'];
  beginsInThought: boolean;
  /** Address of a picture that shows below the talk just now, and needn't show in its message too. */
  lookedAt: string | null;
}

interface Props {
  view: ChatView;
  speakers: Speakers;
  /** Null for the reply that is being written: the row follows it by itself. */
  entry: ChatMessage | null;
  /** Nothing stands below it, and nothing is being written. */
  isNewest?: boolean;
  /** Earlier versions of the newest reply. */
  alternatives?: readonly string[];
  chosenPage?: number;
}

const NONE: readonly string[] = [];

/** One message of the chat. The newest reply comes with its other versions. */
export const MessageRow = memo(function MessageRow(props: Props) {
  const { view, speakers, entry, isNewest, alternatives = NONE, chosenPage = 0 } = props;
  const message = useGrowing(view.session.store, !entry) ?? entry;
  if (!message) return null;
  const text = message.displayMsg ?? message.message;
  const common = { view, speakers, message };
  if (message.characterId === 'user') return <Message {...common} text={text} />;
  return (
    <Pages chosen={chosenPage} onChoose={(page) => view.session.chooseVersion(page)}>
      <Message {...common} text={text} isGrowing={!entry} isNewestReply={isNewest} />
      {alternatives.map((version, index) => (
        <Message key={index} {...common} text={version} isNewestReply />
      ))}
    </Pages>
  );
});

interface MessageProps {
  view: ChatView;
  speakers: Speakers;
  message: ChatMessage;
  /** The message's own, or an earlier version of it. */
  text: string;
  isGrowing?: boolean;
  /** It can be written again, and gone on with. */
  isNewestReply?: boolean;
}

function Message({ view, speakers, message, text, isGrowing, isNewestReply }: MessageProps) {
  const { session } = view;
  const isMine = message.characterId === 'user';
  const { character, userImage, userColours, characterColours, translator, beginsInThought, lookedAt } = speakers;
  const selected = useStore(view.store, ({ selection }) => selection?.includes(message.key));
  const isSideView = useStore(view.store, (state) => state.isSideView);
  const { key, memory } = message;
  const { t } = useTranslation();
  const actions: Partial<ChatMsgProps> = isGrowing
    ? {}
    : {
        chatHistoryEntry: message,
        onEdit: () => view.edit(key, text),
        onDelete: () => session.deleteMessage(key),
        onToggleSelect: (_id, isSelected) => view.select(key, isSelected),
        onTTS: (words) => session.talk((voice) => voice.speak(words)),
        onGenerateChatImg: paints(character) ? (words) => session.generateImage(key, words) : undefined,
      };
  if (isNewestReply) {
    actions.alwaysShowActionButtons = true;
    actions.onRegen = () => session.regenerate();
    actions.onContinue = () => session.continueReply();
  }
  const shown = (
    <ChatMsgComponent
      {...actions}
      message={text}
      charName={isMine ? t('Me') : character.charCard.data.name}
      userImg={isMine ? userImage : character.imageName}
      isMine={isMine}
      isGrowing={isGrowing}
      onTakeBack={message.unsent ? () => session.takeBackUnsent(key) : undefined}
      selected={isGrowing ? undefined : selected}
      memory={memory}
      onViewMemory={() => memory && view.show({ kind: 'memory', memory })}
      lorebookContext={message.lorebookContext}
      onViewLorebookContext={(context) => view.show({ kind: 'reference', text: context })}
      nonLocal={message.nonLocal > 0}
      chatImgPath={message.imgPath}
      hideImg={message.imgPath !== null && lookedAt === chatImageAddress(message.imgPath)}
      translatorService={translator}
      msgStartsWithThinking={beginsInThought && !isMine}
      onPressChatImg={(imgPath) => view.show({ kind: 'picture', imgPath })}
      extraMarkdownStyles={isMine ? userColours : characterColours}
      // It is also where messages are selected.
      hideAvatar={isSideView && selected === undefined}
    />
  );
  return isSideView ? <View style={styles.backed}>{shown}</View> : shown;
}

const styles = StyleSheet.create({
  backed: { padding: space.m, borderRadius: radius.l, backgroundColor: shade(0.7) },
});
