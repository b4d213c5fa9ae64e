import { Emitter } from '../../phone/ports/events.ts';
import type {
  EVENT_DEVICE_BACK,
  EVENT_HISTORY_CLEARED,
  EVENT_MESSAGE_STORED,
  EVENT_REFRESH_CHARACTERS,
  EVENT_REFRESH_CHAT_HISTORY,
  EVENT_SETTING_CHANGED,
  EVENT_TEXTS_DELETED,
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
  /** Of a memory or document. Tells whether the model of an open chat may have been told of it. */
  [EVENT_TEXTS_DELETED]: (chat: { sessionId: string; characterId: string }) => boolean;
}

/** What one part of the app tells all others. */
export const deviceEvents = new Emitter<DeviceEvents>();
