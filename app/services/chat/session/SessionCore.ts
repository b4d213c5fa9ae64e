import { DEFAULT_INFERENCE_SETTINGS, DEFAULT_PERSONA, type Persona } from '../../../models/User.ts';
import { withImageModel } from '../../characters/withImageModel.ts';
import type { TranslateLLMSettings } from '../../settings/UserSettingKey.ts';
import type { ChatScreenParams } from '../ChatScreenParams.ts';
import type { RecalledMemory } from '../context/contextSources.ts';
import { fillPlaceholders } from '../prompts/placeholders.ts';
import { ChatCore } from '../turns/ChatCore.ts';
import { NEW_CHAT } from '../turns/ChatState.ts';
import { type AttachedFile, type Attachments, Draft } from '../turns/Draft.ts';
import type { ChatVoice } from '../voice/ChatVoice.ts';
import { SILENT } from '../voice/VoiceState.ts';
import type { ChatSessionOptions } from './ChatSessionOptions.ts';
import type { ChatSessionState, Version } from './ChatSessionState.ts';
import { CHAT_VARIANTS, type VariantRules } from './variants.ts';

/** What the parts of the chat with one character share. */
export class SessionCore extends ChatCore<ChatSessionState> {
  readonly rules: VariantRules;
  /** Open this chat again. They follow what is stored. */
  params: ChatScreenParams;
  /** The versions of the newest reply before the chat was reloaded. They come back when the stored chat has been read. */
  readonly versionsBefore: readonly Version[];
  /** The stored chat has been read. */
  isOpened = false;
  /** It has a row in the list of chats, from its first message on. Without the row it was deleted. */
  isStored = false;
  /** Time of the newest message from which the engine started. */
  startedFrom = 0;
  /** The chat's own, which shows when a mood has none. */
  background = '';
  /** The newest reply as the engine knows it. */
  lastReply: string | null = null;
  /** The languages of a chat that is translated both ways. */
  translation?: TranslateLLMSettings;
  /** The character's last memory, when this chat began with it. */
  firstMemory: RecalledMemory | null = null;
  /** Memories are collected from this chat without being asked. */
  collectsMemories = true;
  /** Ends the agents' work of the current turn. */
  agentsWork = new AbortController();
  /** Created when speech is used for the first time. */
  voice?: ChatVoice;
  /** All loaded messages stay: what is done with the selected ones is done with all. */
  isSelecting = false;

  constructor(options: ChatSessionOptions) {
    const rules: VariantRules = CHAT_VARIANTS[options.variant ?? 'screen'];
    const { params, snapshot } = options;
    const state = { ...initialState(params, rules), ...snapshot, alternatives: [] };
    super(params.sessionId, state, options, new Draft(...rules.draftOwners(params)));
    this.params = params;
    this.rules = rules;
    this.versionsBefore = snapshot?.alternatives ?? [];
  }

  get persona(): Persona {
    return this.state.inferenceSettings.persona ?? DEFAULT_PERSONA;
  }

  /** Fills in the names of this chat. */
  fill(text: string): string {
    return fillPlaceholders(text, this.state.inferenceSettings, this.params.character);
  }

  /** With what was attached to it, unless something else is attached by now. */
  override putBack(text: string, image: string | null = null, file: AttachedFile | null = null): void {
    const { attachedImage, attachedFile } = this.state;
    this.attach({ image: attachedImage ?? image, file: attachedFile ?? file });
    super.putBack(text);
  }

  /** Of texts from outside, in the messages and in the message field. */
  setMarks(sharedMarks: string): void {
    this.params = { ...this.params, sharedMarks };
    this.draft.marks = sharedMarks;
  }

  attach({ image = this.state.attachedImage, file = this.state.attachedFile }: Partial<Attachments>): void {
    this.set({ attachedImage: image, attachedFile: file });
    this.draft.attach({ image, file });
  }

  /** What the engine has read as history counts as sent. The newest message still waits for an answer. */
  markAsSent(): void {
    for (const { key, unsent, timestamp } of this.state.entries.slice(1)) {
      if (unsent && timestamp <= this.startedFrom) this.change(key, { unsent: false });
    }
  }

  /** Memories and passages that the model got with earlier messages. Another reply gets what fits by then. */
  forgetPassages(): void {
    // Shown later, a corrected memory would be saved with its earlier text.
    const told = { documents: undefined, memory: null, lorebookContext: null };
    this.set({ lastMemory: null, entries: this.state.entries.map((entry) => ({ ...entry, ...told })) });
  }

  /** The default image model may have been changed, or turned on or off, since the chat was opened. */
  async updateImageModel(): Promise<void> {
    const character = await withImageModel(this.params.character, this.state.inferenceSettings.type);
    this.params = { ...this.params, character };
    const paints = Boolean(character.imgGenSettings);
    if (paints !== this.state.paints) this.set({ paints });
  }

  /** For the reply that begins. It comes back when there is none: see `Replies`. */
  takeInstruction(): string {
    const { instruction } = this.state;
    this.set({ instruction: '' });
    return instruction;
  }

  /** Ends the agents' current work. Returns the signal for the next. */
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
    paints: Boolean(params.character.imgGenSettings),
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
