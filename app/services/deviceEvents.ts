import { Emitter } from '../../phone/ports/events.ts';
import type {
  EVENT_DEVICE_BACK,
  EVENT_DOCUMENT_DELETED,
  EVENT_HISTORY_CLEARED,
  EVENT_MESSAGE_STORED,
  EVENT_REFRESH_CHARACTERS,
  EVENT_REFRESH_CHAT_HISTORY,
  EVENT_SETTING_CHANGED,
} from '../config/channels.ts';

interface DeviceEvents {
  /** The device has ended and was started again while the page was open. */
  [EVENT_DEVICE_BACK]: undefined;
  /** The character list reloads. The editor names the id it was opened with. */
  [EVENT_REFRESH_CHARACTERS]: [characterId: number] | undefined;
  /** The chat history drawer reloads. */
  [EVENT_REFRESH_CHAT_HISTORY]: undefined;
  /** The user has deleted all chats. An open game ends. */
  [EVENT_HISTORY_CLEARED]: undefined;
  /** A message of an open chat, also while it grows. */
  [EVENT_MESSAGE_STORED]: undefined;
  /** With the key under which it was stored. What is open already follows it. */
  [EVENT_SETTING_CHANGED]: string;
  /** The id of a document in References. Open chats may have read it. */
  [EVENT_DOCUMENT_DELETED]: number;
}

/** What one part of the app tells all others. */
export const deviceEvents = new Emitter<DeviceEvents>();
