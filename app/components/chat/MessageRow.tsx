/*
 * Draws one entry of the chat, either a finished message or the reply that is still being written.
 * `MessageRow` finds the message to show, gives a user's message straight to `Message`, and puts a
 * character's message with its other versions into `Pages`. `Message` then turns the message, the
 * speakers' looks and the state of the view into props for `ChatMsgComponent`, whose callbacks
 * lead back to the session or the view. The row is memoised, so its props must keep their identity
 * for it to be skipped when the list renders.
 */
import { memo } from 'react';
import { useStore } from 'zustand';
import { t } from '../../i18n/translation.ts';
import type { Character } from '../../models/characters/Character.ts';
import type { InferenceSettings } from '../../models/User.ts';
import { canContinue, canRegenerate } from '../../services/chat/replies/abilities.ts';
import type { Version } from '../../services/chat/session/ChatSessionState.ts';
import { chatImageAddress } from '../../services/chat/session/chatImages.ts';
import type { ChatMessage } from '../../services/chat/turns/ChatState.ts';
import { startsWithThinking } from '../../services/chat/turns/splitMessage.ts';
import type { MarkdownStyles } from '../Markdown/styles.ts';
import { ChatMsgComponent, type ChatMsgProps } from '../message/ChatMsgComponent.tsx';
import { Pages } from '../message/Pages.web.tsx';
import { useStreamingReply } from '../message/useStreamingReply.ts';
import type { ChatView } from './ChatView.ts';
import { MessagePanel } from './MessagePanel.tsx';

/** What all rows need to draw the messages. */
export interface Speakers {
  character: Character;
  userImage: string | null;
  userColours: MarkdownStyles | undefined;
  characterColours: MarkdownStyles | undefined;
  translator: ChatMsgProps['translatorService'];
  engine: InferenceSettings;
  paints: boolean;
  /** Address of the picture that is shown below the newest message now. Its message hides it meanwhile. */
  inProgressImage: string | null;
}

interface Props {
  view: ChatView;
  speakers: Speakers;
  /** Null for the reply that is being written: the row subscribes to it. */
  entry: ChatMessage | null;
  /** It is the last message, and no reply is being written. */
  isLast?: boolean;
  /** It is shown with its other versions. */
  isNewest?: boolean;
  /** Earlier versions of the newest reply. */
  alternatives?: readonly Version[];
  chosenPage?: number;
}

const NONE: readonly Version[] = [];

/** One message of the chat. */
export const MessageRow = memo(function MessageRow(props: Props) {
  const { view, speakers, entry, isLast, isNewest, alternatives = NONE, chosenPage = 0 } = props;
  // The hook runs in finished rows too, because hooks can't be conditional; its second argument is
  // true only without an `entry`. A reply from the hook comes before `entry`, and without either
  // of them nothing is drawn.
  const message = useStreamingReply(view.session.store, !entry) ?? entry;
  if (!message) return null;
  const common = { view, speakers, message };
  if (message.characterId === 'user') return <Message {...common} isUnanswered={isLast} />;
  // Page 0 is the message itself and page n is `alternatives[n - 1]`: with `chosenPage` 2,
  // `alternatives[1]` is on show and the other pages get `isOnShow` false. The pages share one
  // `message`, so deleting or selecting on any of them uses the same key.
  return (
    <Pages
      chosen={chosenPage}
      oldestFirst={view.session.rules.showsOldestFirst}
      onChoose={(page) => view.session.chooseVersion(page)}
    >
      <Message {...common} isGrowing={!entry} isNewestReply={isNewest} isOnShow={chosenPage === 0} />
      {alternatives.map((version, index) => (
        <Message key={index} {...common} version={version} isNewestReply isOnShow={chosenPage === index + 1} />
      ))}
    </Pages>
  );
});

interface MessageProps {
  view: ChatView;
  speakers: Speakers;
  message: ChatMessage;
  /** Default: the message itself. */
  version?: Version;
  isGrowing?: boolean;
  /** Offers "Regen" and "Continue", if the engine can do that. */
  isNewestReply?: boolean;
  /** Offers to take the message back. */
  isUnanswered?: boolean;
  /** False for a version behind another one. */
  isOnShow?: boolean;
}

function Message(props: MessageProps) {
  // Text and picture come from `version`; key, memory, reference context and unsent state come
  // from `message`.
  const { view, speakers, message, version = message, isGrowing, isNewestReply, isUnanswered, isOnShow } = props;
  const { imgPath } = version;
  // Only a null or undefined `displayMsg` falls back to the stored text; an empty one is shown as
  // it is.
  const text = version.displayMsg ?? version.message;
  const { session } = view;
  const isMine = message.characterId === 'user';
  const { character, userImage, userColours, characterColours, translator, engine, paints, inProgressImage } = speakers;
  // Undefined while nothing is being selected, otherwise true or false. As the selector returns no
  // array, a tap on another row doesn't render this one again.
  const selected = useStore(view.store, ({ selection }) => selection?.includes(message.key));
  const isSideView = useStore(view.store, (state) => state.isSideView);
  const { key, memory } = message;
  // A growing reply gets no handlers for editing, deleting or selecting, as its text still
  // changes.
  const actions: Partial<ChatMsgProps> = isGrowing
    ? {}
    : {
        chatHistoryEntry: message,
        // Read at the moment of the call, not subscribed, so that a new phase doesn't render the
        // rows again.
        getPhase: () => session.store.getState().phase,
        onEdit: () => view.edit(message, text),
        onDelete: () => session.deleteMessage(key),
        onToggleSelect: (_id, isSelected) => view.select(key, isSelected),
        ...view.speaking,
        onGenerateChatImg: paints ? (words) => session.generateImage(key, words) : undefined,
      };
  // Comes after the choice above and adds to its result. A handler that the engine can't serve
  // stays unset.
  if (isNewestReply) {
    actions.alwaysShowActionButtons = true;
    if (canRegenerate(engine)) actions.onRegen = () => session.regenerate();
    if (canContinue(engine)) actions.onContinue = () => session.continueReply();
  }
  // `version === message` limits the translating state to page 0, so that the alternatives don't
  // look unfinished meanwhile.
  const shown = (
    <ChatMsgComponent
      {...actions}
      isOnShow={isOnShow}
      message={text}
      charName={isMine ? t('Me') : character.charCard.data.name}
      userImg={isMine ? userImage : character.imageName}
      isMine={isMine}
      isGrowing={isGrowing || (version === message && message.isTranslating)}
      isUnsent={message.unsent}
      onTakeBack={message.unsent || isUnanswered ? () => session.takeBackUnsent(key) : undefined}
      selected={isGrowing ? undefined : selected}
      memory={memory}
      onViewMemory={() => memory && view.show({ kind: 'memory', memory })}
      lorebookContext={message.lorebookContext}
      onViewLorebookContext={(context) => view.show({ kind: 'reference', text: context })}
      nonLocal={message.nonLocal > 0}
      chatImgPath={imgPath}
      hideImg={imgPath !== null && inProgressImage === chatImageAddress(imgPath)}
      translatorService={translator}
      msgStartsWithThinking={!isMine && startsWithThinking(text, Boolean(isGrowing), engine)}
      onPressChatImg={(path) => view.show({ kind: 'picture', imgPath: path })}
      extraMarkdownStyles={isMine ? userColours : characterColours}
      // Messages are selected by the avatar.
      hideAvatar={isSideView && selected === undefined}
    />
  );
  return isSideView ? <MessagePanel>{shown}</MessagePanel> : shown;
}
