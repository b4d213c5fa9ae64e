import type { InferenceSettings } from '../../../models/User.ts';
import type { ChatScreenParams } from '../ChatScreenParams.ts';
import type { ChatCoreOptions } from '../turns/ChatCore.ts';

/** The chat screen, or the assistant that lies over other apps. */
export type ChatVariant = 'screen' | 'overlay';

export interface ChatSessionOptions extends ChatCoreOptions {
  /** As the route gives them. */
  params: ChatScreenParams;
  /** "screen" when left out. */
  variant?: ChatVariant;
  /** The engine that served before the chat was read anew. */
  lastEngine?: InferenceSettings;
}
