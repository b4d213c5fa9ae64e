import type { ChatScreenParams } from '../ChatScreenParams.ts';
import type { ChatCoreOptions } from '../turns/ChatCore.ts';
import type { ChatSnapshot } from './chatSnapshot.ts';

/** The chat screen, or the assistant that lies over other apps. */
export type ChatVariant = 'screen' | 'overlay';

export interface ChatSessionOptions extends ChatCoreOptions {
  /** Of the route. */
  params: ChatScreenParams;
  /** "screen" when left out. */
  variant?: ChatVariant;
  /** The same chat, before it was reloaded. */
  snapshot?: ChatSnapshot;
}
