import type { ChatState } from '../turns/ChatState.ts';

export interface SceneState extends ChatState {
  chatName: string;
  /** How the scene begins. A chat that holds lines keeps its own beginning. */
  sceneDesc: string;
  /** Of all who have ever played in this chat, by id. */
  names: Readonly<Record<string, unknown>>;
  /** Asset name or address of a picture. */
  background: string;
  /** Address of a video that plays over the background. */
  backgroundVideo: string | null;
  /** Who says what is written next, or is asked for a line. */
  speakerId: string;
  speaksResponses: boolean;
}
