import type { Character } from '../../../models/characters/Character.ts';
import { DEFAULT_PERSONA } from '../../../models/User.ts';
import type { GroupChatScreenParams } from '../../roleplay/openSceneChat.ts';
import { ChatCore, type ChatCoreOptions } from '../turns/ChatCore.ts';
import { NEW_CHAT } from '../turns/ChatState.ts';
import type { SceneState } from './SceneState.ts';
import { NARRATOR_PARTICIPANT } from './script.ts';

/** What all parts of a scene's chat share. */
export class SceneCore extends ChatCore<SceneState> {
  /** Of the engine's set-up. */
  persona = DEFAULT_PERSONA;
  /** The model may write only so much of a line. */
  isLengthLimited = false;

  constructor(
    readonly params: GroupChatScreenParams,
    options: ChatCoreOptions,
  ) {
    super(params.sessionId, initialState(params), options);
  }

  findSpeaker(speakerId: string): Character {
    return this.params.participants.find(({ id }) => id === speakerId) ?? NARRATOR_PARTICIPANT;
  }
}

const initialState = ({ sceneName, background }: GroupChatScreenParams): SceneState => ({
  ...NEW_CHAT,
  chatName: sceneName,
  names: {},
  background,
  backgroundVideo: null,
  inputText: '',
  speakerId: NARRATOR_PARTICIPANT.id,
  speaksResponses: false,
});
