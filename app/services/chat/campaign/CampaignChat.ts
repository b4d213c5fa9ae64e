import type { StoreApi } from 'zustand/vanilla';
import { EVENT_REFRESH_CHARACTERS } from '../../../config/channels.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../../models/User.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import { plainCharacter } from '../../roleplay/plainCharacter.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import { messageOf } from '../../utils/errors.ts';
import { getSamplerSettings } from '../replies/samplerSettings.ts';
import type { ChatStart } from '../replies/startREPL.ts';
import { ChatCore, type ChatCoreOptions } from '../turns/ChatCore.ts';
import { ChatEngine } from '../turns/ChatEngine.ts';
import { type ChatState, NEW_CHAT } from '../turns/ChatState.ts';
import { applyHabits, followPreferences, readPreferences } from '../turns/preferences.ts';
import { WhileOpen } from '../turns/WhileOpen.ts';
import type { Campaign } from './Campaign.ts';
import {
  buildTurnPrompt,
  type CampaignParticipant,
  DM,
  find,
  findForeignWords,
  gather,
  seenBy,
  USER,
} from './seenBy.ts';

export interface CampaignState extends ChatState {
  inputText: string;
  /** Who speaks, or may. */
  speakerId: number;
  /** What the model does in the meantime. */
  doing: 'Loading model' | 'Thinking' | 'DM replying';
}

const START: CampaignState = {
  ...NEW_CHAT,
  inputText: '',
  speakerId: USER,
  doing: 'Loading model',
};

/**
 * One game at the table. After each player the game master has the word: the user, DM, 1, DM, 2, DM, and round again.
 * The game lives as long as its screen; an entry's `characterId` is the participant's id.
 */
export class CampaignChat {
  readonly store: StoreApi<CampaignState>;
  readonly participants: readonly CampaignParticipant[];
  private readonly core: ChatCore<CampaignState>;
  private readonly engine: ChatEngine;
  private readonly whileOpen: WhileOpen;
  /** Who follows the game master. */
  private nextId = USER;
  /** What has been said since the engine spoke last. */
  private unanswered = '';
  /** The rest of the reply is dropped. */
  private isCut = false;

  constructor(campaign: Campaign, options: ChatCoreOptions) {
    this.participants = gather(campaign.players);
    this.core = new ChatCore<CampaignState>(`dnd${DM}`, START, options);
    this.core.set({ entries: [this.core.newMessage(String(DM), campaign.firstMessage)] });
    this.store = this.core.store;
    this.whileOpen = new WhileOpen(this.core);
    this.engine = new ChatEngine(this.core, {
      prepareStart: () => this.prepareStart(),
      onLoaded: () => this.hearLoaded(),
      onPiece: (_piece, fullText) => this.hearPiece(fullText),
      onReplyEnd: () => this.hearReplyEnd(),
      onLost: () => this.giveUp(),
    });
  }

  /** Call `close` when the screen goes away. */
  async open(): Promise<void> {
    const { core } = this;
    this.whileOpen.begin(() => this.close());
    this.whileOpen.add(TaskMgrService.pauseBackgroundTasks());
    this.whileOpen.add(followPreferences((changed) => applyHabits(core, changed)));
    applyHabits(core, await readPreferences());
    await this.engine.startRepl();
    if (core.state.engineError !== null) this.giveUp();
  }

  async close(): Promise<void> {
    this.core.move('chat closed');
    this.engine.unloadChat();
    this.whileOpen.end();
  }

  /** For every removal of the screen, before it happens: see `ChatCore`. */
  holdsLeaving(leave: () => void): boolean {
    deviceEvents.emit(EVENT_REFRESH_CHARACTERS, undefined);
    return this.core.holdsLeaving(leave);
  }

  /** For the header's back arrow, before it goes back: nothing is asked. */
  leaveWithoutAsking(): void {
    this.core.leaveGuard = false;
  }

  setInput(inputText: string): void {
    this.core.set({ inputText });
  }

  /** The user's line. Without words his turn passes. */
  async sendMessage(): Promise<void> {
    const { core } = this;
    const { phase, inputText, entries } = core.state;
    if (phase !== "user's turn") return;
    const [, player] = this.participants;
    if (!player) return core.alert('Error', `Current player ${USER} not found`);
    core.move('turn begun');
    core.set({ inputText: '', entries: [core.newMessage(String(USER), inputText), ...entries] });
    this.passOn();
    this.unanswered = `${player.name}: ${inputText}`;
    core.set({ doing: 'DM replying' });
    await this.ask();
  }

  /** What the engine starts from: the game as the speaker has lived it. On the user's turn it waits as game master. */
  private async prepareStart(): Promise<Omit<ChatStart, 'onReady'>> {
    const { participants } = this;
    const { speakerId } = this.core.state;
    const speaker = find(participants, speakerId === USER ? DM : speakerId);
    find(participants, USER);
    const { history, unanswered } = this.look(speaker.id);
    this.unanswered = unanswered;
    const [[inferenceSettings = DEFAULT_INFERENCE_SETTINGS], samplerPreset] = await Promise.all([
      UserSettingsService.getInferenceSettings(),
      getSamplerSettings(),
    ]);
    return {
      sessionId: `dnd${speaker.id}`,
      promptCacheId: 'dnd',
      systemPrompt: buildTurnPrompt(speaker, participants),
      inferenceSettings,
      history,
      character: plainCharacter({ ...speaker, id: String(speaker.id), type: speaker.id === DM ? 'dm' : 'roleplay' }),
      samplerPreset,
    };
  }

  private look(viewerId: number) {
    const log = this.core.state.entries.map(({ characterId, message }) => ({ playerId: Number(characterId), message }));
    return seenBy(viewerId, log.reverse(), this.participants);
  }

  private async ask(): Promise<void> {
    const { core } = this;
    this.isCut = false;
    core.set({ streaming: core.newMessage(String(core.state.speakerId)) });
    try {
      await this.engine.ask((service) => service.sendMessage([{ role: 'user', msg: this.unanswered }]));
    } catch (error) {
      if (core.isClosed) return;
      core.alert('Error', `There was an error starting the turn: ${messageOf(error)}`);
      this.engine.unloadChat();
      this.giveUp();
    }
  }

  private hearLoaded(): void {
    const { phase } = this.core.state;
    if (phase === "user's turn") this.core.passTurnToUser();
    else this.core.set({ doing: 'Thinking' });
  }

  private hearPiece(fullText: string): void {
    const { streaming, speakerId } = this.core.state;
    if (!streaming || this.isCut) return;
    const end = speakerId === DM ? -1 : findForeignWords(fullText);
    this.isCut = end >= 0;
    this.core.set({ streaming: { ...streaming, message: this.isCut ? fullText.slice(0, end).trim() : fullText } });
    if (this.isCut) void this.engine.stopGenerating();
  }

  private hearReplyEnd(): void {
    this.commit();
    this.passOn();
    void this.startTurn();
  }

  /** A player who has nothing to say is passed over. */
  private commit(): void {
    const { streaming, entries } = this.core.state;
    this.core.set({ streaming: null, entries: streaming?.message.trim() ? [streaming, ...entries] : entries });
  }

  private passOn(): void {
    const { speakerId } = this.core.state;
    if (speakerId !== DM) this.nextId = (speakerId + 1) % (this.participants.length - 1);
    this.core.set({ speakerId: speakerId === DM ? this.nextId : DM });
  }

  private async startTurn(): Promise<void> {
    const { speakerId } = this.core.state;
    // The engine that has just spoken as game master goes on as such.
    if (speakerId === USER) return this.core.passTurnToUser();
    if (!this.look(speakerId).unanswered) {
      this.passOn();
      return this.startTurn();
    }
    this.engine.unloadChat();
    this.core.set({ doing: 'Loading model', loadProgress: 0, loadEstimate: -1 });
    return this.ask();
  }

  /** The game goes on with the user. What nobody has begun to answer goes back to where it was typed. */
  private giveUp(): void {
    const { core } = this;
    if (core.isClosed) return;
    this.commit();
    const { entries, inputText } = core.state;
    const [newest, ...before] = entries;
    if (newest?.characterId === String(USER)) core.set({ entries: before, inputText: inputText || newest.message });
    core.set({ speakerId: USER });
    core.move('turn over');
  }
}
