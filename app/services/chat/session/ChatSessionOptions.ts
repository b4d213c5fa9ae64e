import type { ChatScreenParams } from '../ChatScreenParams.ts';
import type { SessionServices } from './SessionServices.ts';

/** What a session asks of the screen that shows it. */
export type ScreenRequest =
  /** In the place of this screen: the same chat read anew, or another one. */
  | { kind: 'replace'; screen: 'ChatScreen'; params: ChatScreenParams }
  | { kind: 'replace'; screen: 'VeyraCloudScreen' | 'InferenceSettingsScreen' }
  /** On top of this screen. */
  | { kind: 'open'; screen: 'VeyraCloudScreen' }
  | { kind: 'open link'; link: string };

/** The chat screen, or the assistant that lies over other apps. */
export type ChatVariant = 'screen' | 'overlay';

export interface ChatSessionOptions {
  /** As the route gives them. */
  params: ChatScreenParams;
  /** May fail: the user is told then. */
  onRequest(request: ScreenRequest): void | Promise<void>;
  /** "screen" when left out. */
  variant?: ChatVariant;
  /** Interface texts in the user's language; without it they stay English. */
  translate?(text: string): string;
  /** In place of those that the enabled mini-apps bring. */
  services?: Partial<SessionServices>;
}
