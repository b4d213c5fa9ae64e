import type { MiniAppName } from '../../../models/apps/MiniAppDefinition.ts';
import type { SentimentLabel } from '../../../models/sentiments.ts';
import type { InferenceSettings } from '../../../models/User.ts';
import type { QuickAction } from '../../database/QuickActionTable.ts';
import type { Translator } from '../../subsystems.ts';
import type { InterimResult, RecalledMemory } from '../context/contextSources.ts';
import type { ChatMessage, ChatState } from '../turns/ChatState.ts';
import type { AttachedFile } from '../turns/Draft.ts';
import type { VoiceState } from '../voice/VoiceState.ts';

/** What one tool of the agents has reported during this turn. */
export interface ToolStatus {
  name: string;
  icon: string;
  /** Oldest first. */
  statuses: readonly string[];
}

export interface TextColours {
  /** Null leaves the message view's own colour. */
  body: string | null;
  emphasis: string | null;
}

/** What the versions of a reply differ in. */
export type Version = Pick<ChatMessage, 'message' | 'displayMsg' | 'imgPath' | 'complete'>;

/** Records are never changed in place. While a reply is being written, only `streaming` changes. */
export interface ChatSessionState extends ChatState {
  chatName: string;

  /** Earlier versions of the newest reply, newest first: pages 1 and up. Page 0 is the newest entry itself. */
  alternatives: readonly Version[];
  /** The page that is shown. The conversation continues from it. */
  chosenPage: number;
  /** Shown above the first message, its placeholders filled. */
  displayPrompt: string | null;
  /** The memory with which a new chat began: it belongs to `displayPrompt`. */
  lastMemory: RecalledMemory | null;

  /** Address of a picture that goes with the next message. */
  attachedImage: string | null;
  attachedFile: AttachedFile | null;
  /** For the next reply only; "" for none. */
  instruction: string;
  quickPrompts: readonly QuickAction[];

  /** Not empty while the user must choose an engine: `selectInferenceSettings` takes one of these. */
  engineChoices: readonly InferenceSettings[];
  inferenceSettings: InferenceSettings;
  /** Engine and system prompt in words, for "Chat Info". */
  chatInfo: string;

  /** What the agents are doing; null when nothing. */
  agentStatus: string | null;
  /** By tool. */
  toolStatuses: Readonly<Record<string, ToolStatus>>;
  /** Cards that stay until `clearInterimResults`. */
  interimResults: readonly InterimResult[];
  /** Whether pictures can be made for this character's messages. */
  paints: boolean;
  /** A picture that is being looked at or made: its address or asset name, and what happens to it. */
  inProgressImage: string | null;
  imageStatus: string;
  /** A memory was recalled for a message of this visit. */
  memoryGlow: boolean;

  /** Address of the user's own picture. */
  userImage: string | null;
  /** Asset name or address of a picture, or what the character names instead of one: "none", "rive-…". */
  background: string;
  /** The mood of the latest message: a new record for each, for an avatar answers to the same mood again. */
  sentiment: { label: SentimentLabel } | null;
  isSpeaking: boolean;
  voice: VoiceState;
  /** Voice chat shows the last messages as subtitles. */
  minimisesChat: boolean;
  /** Address of a video that plays over the background. */
  backgroundVideo: string | null;
  /** Opacity of the dark cover over the background. */
  coverOpacity: number;
  userColours: TextColours;
  characterColours: TextColours;

  /** Translates single messages; null when nothing does. */
  messageTranslator: Pick<Translator, 'translate'> | null;

  enabledApps: readonly MiniAppName[];
  defaultCharacterId: string;
}
