import { DEFAULT_INFERENCE_SETTINGS, DEFAULT_PERSONA, type Persona } from '../../../models/User.ts';
import type { ChatScreenParams } from '../ChatScreenParams.ts';
import type { RecalledMemory } from '../context/contextSources.ts';
import { fillPlaceholders } from '../prompts/placeholders.ts';
import { ChatCore } from '../turns/ChatCore.ts';
import { NEW_CHAT } from '../turns/ChatState.ts';
import { SILENT } from '../voice/VoiceState.ts';
import type { ChatSessionOptions } from './ChatSessionOptions.ts';
import type { ChatSessionState } from './ChatSessionState.ts';
import { CHAT_VARIANTS, type VariantRules } from './variants.ts';

/** What all parts of the chat with one character share. */
export class SessionCore extends ChatCore<ChatSessionState> {
  readonly rules: VariantRules;
  /** How this chat is opened again. Follows what is stored. */
  params: ChatScreenParams;
  /** It has a row of its own: without one it was deleted. */
  isStored = false;
  /** The newest reply as the engine knows it. */
  lastReply: string | null = null;
  /** The character's last memory, when this chat began with it. */
  firstMemory: RecalledMemory | null = null;
  /** Memories are collected from this chat without being asked. */
  collectsMemories = true;
  /** Ends the agents' work of the current turn. */
  agentsWork = new AbortController();

  constructor(options: ChatSessionOptions) {
    const rules = CHAT_VARIANTS[options.variant ?? 'screen'];
    super(options.params.sessionId, { ...initialState(options.params, rules), ...options.seen }, options);
    this.params = options.params;
    this.rules = rules;
  }

  get persona(): Persona {
    return this.state.inferenceSettings.persona ?? DEFAULT_PERSONA;
  }

  /** The text with the names of this chat. */
  fill(text: string): string {
    return fillPlaceholders(text, this.state.inferenceSettings, this.params.character);
  }

  /** Ends the agents' earlier work, and gives the signal for the next. */
  restartAgentsWork(): AbortSignal {
    this.agentsWork.abort();
    this.agentsWork = new AbortController();
    return this.agentsWork.signal;
  }
}

function initialState(params: ChatScreenParams, rules: VariantRules): ChatSessionState {
  return {
    ...NEW_CHAT,
    chatName: params.chatName,
    alternatives: [],
    chosenPage: 0,
    displayPrompt: null,
    lastMemory: null,
    loadEstimate: rules.loadEstimate,
    inputText: params.defaultInput ?? '',
    attachedImage: null,
    attachedFile: null,
    instruction: '',
    quickPrompts: [],
    engineChoices: [],
    inferenceSettings: DEFAULT_INFERENCE_SETTINGS,
    chatInfo: '',
    agentStatus: null,
    toolStatuses: {},
    interimResults: [],
    inProgressImage: null,
    imageStatus: '',
    memoryGlow: false,
    userImage: null,
    background: params.character.chatBackgroundImage,
    sentiment: null,
    isSpeaking: false,
    voice: SILENT,
    minimisesChat: true,
    backgroundVideo: null,
    coverOpacity: 0.7,
    userColours: { body: null, emphasis: null },
    characterColours: { body: null, emphasis: null },
    messageTranslator: null,
    enabledApps: [],
    defaultCharacterId: 'veyra',
  };
}
