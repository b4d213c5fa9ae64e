import type { ChatState } from '../turns/ChatState.ts';

export interface SceneState extends ChatState {
  chatName: string;
  /** How the scene begins. A chat with lines keeps its description when the scene is edited. */
  sceneDesc: string;
  /** Names of all who have ever taken part in this chat, by id. */
  names: Readonly<Record<string, unknown>>;
  /** Asset name or address of a picture. */
  background: string;
  /** Address of a video that plays over the background. */
  backgroundVideo: string | null;
  /** Who speaks next. */
  speakerId: string;
  speaksResponses: boolean;
}
