import { createStore, type StoreApi } from 'zustand/vanilla';
import type { AlertButton } from '../../../../phone/ports/alerts.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import { DEFAULT_INFERENCE_SETTINGS, DEFAULT_PERSONA, type Persona } from '../../../models/User.ts';
import type { ChatHistoryEntry } from '../../database/ChatTables.ts';
import { Database } from '../../database/Database.ts';
import { messageOf } from '../../utils/errors.ts';
import type { ChatScreenParams } from '../ChatScreenParams.ts';
import type { ReferenceSource } from '../context/contextSources.ts';
import { replacePromptPlaceholders } from '../prompts/placeholders.ts';
import type { ChatSessionOptions, ScreenRequest } from './ChatSessionOptions.ts';
import type { ChatMessage, ChatSessionState } from './ChatSessionState.ts';
import {
  type Embeddings,
  MINI_APP_SERVICES,
  type SessionAgents,
  type SessionMemories,
  type SessionServices,
  type Translator,
} from './SessionServices.ts';
import { CHAT_VARIANTS, type VariantRules } from './variants.ts';

const BUTTON_STYLES: Record<string, AlertButton['style']> = { Cancel: 'cancel', Delete: 'destructive' };

/** What the mini-apps contribute to this chat; each is made once, on first need. */
export interface Helpers {
  embeddings?: Embeddings;
  memories?: SessionMemories;
  references?: ReferenceSource;
  agents?: SessionAgents;
  /** What the user writes, into the model's language. */
  userTranslator?: Translator;
  /** What the model writes, into the user's. */
  replyTranslator?: Translator;
}

/** What all parts of a session share: its state, and the ways to user, screen and storage. */
export class SessionCore {
  readonly store: StoreApi<ChatSessionState>;
  readonly rules: VariantRules;
  readonly services: Partial<SessionServices>;
  readonly helpers: Helpers = {};
  /** How this chat is opened again. Follows what is stored. */
  params: ChatScreenParams;
  isClosed = false;
  /** It has a row of its own: without one it was deleted. */
  isStored = false;
  /** Leaving asks first. Off only for removals that the chat starts itself. */
  leaveGuard = true;
  isInForeground = true;
  haptics = true;
  /** Memories are collected from this chat without being asked. */
  collectsMemories = true;
  /** Ends the agents' work of the current turn. */
  agentsWork = new AbortController();
  private latestTimestamp = 0;

  constructor(private readonly options: ChatSessionOptions) {
    this.params = options.params;
    this.rules = CHAT_VARIANTS[options.variant ?? 'screen'];
    this.services = { ...MINI_APP_SERVICES, ...options.services };
    this.store = createStore<ChatSessionState>(() => initialState(options.params, this.rules));
  }

  get state(): ChatSessionState {
    return this.store.getState();
  }

  set(changes: Partial<ChatSessionState>): void {
    this.store.setState(changes);
  }

  get persona(): Persona {
    return this.state.inferenceSettings.persona ?? DEFAULT_PERSONA;
  }

  /** The text with the names of this chat. */
  fill(text: string): string {
    const { charCard, type } = this.params.character;
    return replacePromptPlaceholders(text, this.persona, charCard.data.name, type);
  }

  database(): Promise<Database> {
    return Database.getInstance();
  }

  /** The stored message, as the screen gets it. */
  toMessage(entry: ChatHistoryEntry): ChatMessage {
    this.latestTimestamp = Math.max(this.latestTimestamp, entry.timestamp);
    return { ...entry, key: String(entry.id), memory: null, lorebookContext: null };
  }

  /** A message that isn't stored yet. */
  newMessage(characterId: string, message = ''): ChatMessage {
    const timestamp = this.nextTimestamp();
    return {
      id: -timestamp,
      key: `new-${timestamp}`,
      sessionId: this.params.sessionId,
      timestamp,
      message,
      characterId,
      displayMsg: null,
      imgPath: null,
      nonLocal: 0,
      memory: null,
      lorebookContext: null,
    };
  }

  /** Later than every message of the chat, whatever the clock says: times are the order of a chat. */
  nextTimestamp(): number {
    this.latestTimestamp = Math.max(Date.now(), this.latestTimestamp + 1);
    return this.latestTimestamp;
  }

  /** Changes one message wherever it stands; all others stay the same objects. */
  change(key: string, changes: Partial<ChatMessage>): void {
    const { streaming, entries } = this.state;
    if (streaming?.key === key) this.set({ streaming: { ...streaming, ...changes } });
    else if (entries.some((entry) => entry.key === key)) {
      this.set({ entries: entries.map((entry) => (entry.key === key ? { ...entry, ...changes } : entry)) });
    }
  }

  find(key: string): ChatMessage | undefined {
    const { streaming, entries } = this.state;
    return streaming?.key === key ? streaming : entries.find((entry) => entry.key === key);
  }

  /** Ends the agents' earlier work, and gives the signal for the next. */
  restartAgentsWork(): AbortSignal {
    this.agentsWork.abort();
    this.agentsWork = new AbortController();
    return this.agentsWork.signal;
  }

  t(text: string): string {
    return this.options.translate?.(text) ?? text;
  }

  /** Nobody waits for it. After the chat has closed it is only logged. */
  alert(title: string, problem: unknown): void {
    console.warn(`${title}:`, problem);
    if (!this.isClosed) phone.alerts.show(this.t(title), this.t(messageOf(problem))).catch(console.error);
  }

  /** Gives the index of the pressed button. */
  ask(title: string, message: string, buttons: string[]): Promise<number> {
    const shown = buttons.map((text) => ({ text: this.t(text), style: BUTTON_STYLES[text] }));
    return phone.alerts.show(this.t(title), this.t(message), shown, { cancelable: false });
  }

  async request(request: ScreenRequest): Promise<void> {
    if (!this.isClosed) await this.options.onRequest(request);
  }

  vibrate(touch: 'piece' | 'turn'): void {
    if (!this.haptics) return;
    const felt = touch === 'piece' ? phone.haptics.impact('light') : phone.haptics.notice('success');
    felt.catch(() => {});
  }
}

function initialState(params: ChatScreenParams, rules: VariantRules): ChatSessionState {
  return {
    chatName: params.chatName,
    entries: [],
    hasOlder: false,
    streaming: null,
    alternatives: [],
    chosenPage: 0,
    displayPrompt: null,
    lastMemory: null,
    loading: true,
    engineError: null,
    loadProgress: 0,
    loadEstimate: rules.loadEstimate,
    modelHasControl: false,
    inputText: params.defaultInput ?? '',
    attachedImage: null,
    attachedFile: null,
    instruction: '',
    enterKeySends: true,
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
    backgroundVideo: null,
    coverOpacity: 0.7,
    userColours: { body: null, emphasis: null },
    characterColours: { body: null, emphasis: null },
    enabledApps: [],
    defaultCharacterId: 'veyra',
    keepScrollAtBottom: true,
    performance: null,
  };
}
