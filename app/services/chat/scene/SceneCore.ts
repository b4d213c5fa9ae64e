import type { Character } from '../../../models/characters/Character.ts';
import { DEFAULT_PERSONA } from '../../../models/User.ts';
import type { GroupChatScreenParams } from '../../roleplay/openSceneChat.ts';
import { sceneKey } from '../../roleplay/sceneKey.ts';
import { ChatCore, type ChatCoreOptions } from '../turns/ChatCore.ts';
import { NEW_CHAT } from '../turns/ChatState.ts';
import { Draft } from '../turns/Draft.ts';
import { UserEngine } from '../turns/UserEngine.ts';
import type { SceneState } from './SceneState.ts';
import { type Cast, NARRATOR_PARTICIPANT } from './script.ts';

/** What the parts of a scene's chat share. */
export class SceneCore extends ChatCore<SceneState> {
  readonly userEngine = new UserEngine();
  /** Time of the newest line from which the engine started. */
  startedFrom = 0;
  /** Of the engine's set-up. */
  persona = DEFAULT_PERSONA;
  /** The length of the model's lines is limited. */
  isLengthLimited = false;

  constructor(
    readonly params: GroupChatScreenParams,
    options: ChatCoreOptions,
  ) {
    const { sessionId, roleplayId } = params;
    super(sessionId, initialState(params), options, new Draft(sceneKey(roleplayId), sessionId));
  }

  get cast(): Cast {
    return { participants: this.params.participants, names: this.state.names, persona: this.persona };
  }

  findSpeaker(speakerId: string): Character {
    return this.params.participants.find(({ id }) => id === speakerId) ?? NARRATOR_PARTICIPANT;
  }
}

const initialState = ({ sceneName, sceneDesc, background }: GroupChatScreenParams): SceneState => ({
  ...NEW_CHAT,
  chatName: sceneName,
  sceneDesc,
  names: {},
  background,
  backgroundVideo: null,
  speakerId: NARRATOR_PARTICIPANT.id,
  speaksResponses: false,
});
