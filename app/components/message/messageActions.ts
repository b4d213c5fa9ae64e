/*
 * Builds the list of menu entries for one message from the handlers that a screen passes in. A
 * missing handler leaves its entry out, and the phase of the chat and the state of speech hide
 * some others. Both are asked once per call, so the list is a snapshot and must be built anew to
 * follow them.
 */
import { type ChatPhase, isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';
import type { ChatHistoryEntry } from '../../services/database/ChatTables.ts';
import type { MessageAction } from './MessageMenu.tsx';

/** The actions that a screen offers for a message. */
export interface MessageHandlers {
  /** Asked when the menu opens: some actions aren't possible while the model works. */
  getPhase?: () => ChatPhase;
  onEdit?: (entry: ChatHistoryEntry) => void;
  onRegen?: () => void;
  onContinue?: () => void;
  onDelete?: (entry: ChatHistoryEntry) => void;
  onTTS?: (text: string) => void;
  /** Asked when the menu opens. */
  isSpeaking?: () => boolean;
  onStopSpeaking?: () => void;
  onGenerateChatImg?: (text: string) => void;
}

interface Offer extends MessageHandlers {
  message: string;
  chatHistoryEntry?: ChatHistoryEntry;
  onCopy: () => void;
  /** The text has just been copied. */
  isCopied: boolean;
  onTranslate?: () => void;
  closeMenu: () => void;
}

/** The menu's entries, for all actions whose handlers are given. */
export function messageActions(offer: Offer): MessageAction[] {
  const { message, chatHistoryEntry: entry, closeMenu, onCopy, isCopied, onTranslate } = offer;
  const { onEdit, onRegen, onContinue, onDelete, onTTS, isSpeaking, onStopSpeaking, onGenerateChatImg } = offer;
  // The menu is closed before the step runs. Copy and Delete don't use this wrapper: pressing them
  // leaves the menu open unless their handlers close it.
  const closing = (step: () => void) => () => {
    closeMenu();
    step();
  };
  // A screen that gives no phase is treated as if it were the user's turn, so no entry is held
  // back.
  const phase = offer.getPhase?.() ?? "user's turn";
  const isIdle = phase === "user's turn";
  // The order here is the order in the menu. Edit is held back only during the model's turn, Regen
  // and Continue in every phase but the user's. Stop appears in addition to Speak, not in its
  // place.
  const actions: (MessageAction | false | undefined)[] = [
    isCopied
      ? { icon: 'ph:check', label: 'Copied', onPress: onCopy }
      : { icon: 'ph:copy', label: 'Copy', onPress: onCopy },
    entry &&
      onEdit &&
      !isModelsTurn(phase) && { icon: 'ph:pencil-simple', label: 'Edit', onPress: closing(() => onEdit(entry)) },
    isIdle && onRegen && { icon: 'ph:arrows-clockwise', label: 'Regen', onPress: closing(onRegen) },
    isIdle && onContinue && { icon: 'ph:arrow-line-right', label: 'Continue', onPress: closing(onContinue) },
    entry && onDelete && { icon: 'ph:trash', label: 'Delete', isDanger: true, onPress: () => onDelete(entry) },
    onStopSpeaking && isSpeaking?.() && { icon: 'ph:stop-fill', label: 'Stop', onPress: closing(onStopSpeaking) },
    onTTS && { icon: 'ph:speaker-high', label: 'Speak', onPress: closing(() => onTTS(message)) },
    onGenerateChatImg && {
      icon: 'ph:image',
      label: 'Generate Image',
      onPress: closing(() => onGenerateChatImg(message)),
    },
    onTranslate && { icon: 'ph:translate', label: 'Translate', onPress: closing(onTranslate) },
  ];
  // Conditions that aren't met have left false or undefined in the list.
  return actions.filter((action): action is MessageAction => Boolean(action));
}
