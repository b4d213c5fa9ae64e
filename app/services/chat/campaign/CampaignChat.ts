import { EVENT_REFRESH_CHARACTERS } from '../../../config/channels.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../../models/User.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import { plainCharacter } from '../../roleplay/plainCharacter.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import { messageOf } from '../../utils/errors.ts';
import { getSamplerSettings } from '../replies/samplerSettings.ts';
import type { ChatStart } from '../replies/startREPL.ts';
import { Chat } from '../turns/Chat.ts';
import { ChatCore, type ChatCoreOptions } from '../turns/ChatCore.ts';
import { type ChatState, NEW_CHAT } from '../turns/ChatState.ts';
import { readPreferences } from '../turns/preferences.ts';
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
  /** Who speaks, or may. */
  speakerId: number;
  /** What the model does in the meantime. */
  doing: 'Loading model' | 'Thinking' | 'DM replying';
}

const START: CampaignState = {
  ...NEW_CHAT,
  speakerId: USER,
  doing: 'Loading model',
};

/** A game ends with its screen: nothing of it is stored. */
class CampaignCore extends ChatCore<CampaignState> {
  override setInput(inputText: string): void {
    this.set({ inputText });
  }
}

/**
 * A tabletop game. The game master speaks after each player: the user, DM, 1, DM, 2, DM, and round again. An entry's
 * `characterId` is the participant's id.
 */
export class CampaignChat extends Chat<CampaignState> {
  readonly participants: readonly CampaignParticipant[];
  /** Who follows the game master. */
  private nextId = USER;
  /** What has been said since the engine spoke last. */
  private unanswered = '';
  /** The rest of the reply is dropped. */
  private isCut = false;
  /** The user has stopped the reply. */
  private isStopped = false;

  constructor(campaign: Campaign, options: ChatCoreOptions) {
    super(new CampaignCore(`dnd${DM}`, START, options));
    const { core } = this;
    this.participants = gather(campaign.players);
    core.set({ entries: [core.newMessage(String(DM), campaign.firstMessage)] });
    core.engine.client = {
      prepareStart: () => this.prepareStart(),
      onLoaded: () => this.hearLoaded(),
      onPiece: (_piece, fullText) => this.hearPiece(fullText),
      onReplyEnd: () => this.hearReplyEnd(),
      onLost: () => this.giveUp(),
    };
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

  /** What has arrived stays, and the user has the word. */
  async stopGenerating(): Promise<void> {
    const { core } = this;
    const { engine } = core;
    const isReplying = core.state.phase === 'replying';
    core.move('stop pressed');
    this.isStopped = true;
    if (isReplying) return engine.stopGenerating();
    engine.unloadChat();
    this.giveUp();
  }

  protected async start(): Promise<void> {
    const { core } = this;
    core.resources.add(TaskMgrService.pauseBackgroundTasks());
    this.applyPreferences(await readPreferences());
    await core.engine.startRepl();
    if (core.state.engineError !== null) this.giveUp();
  }

  protected override refreshLists(): void {
    deviceEvents.emit(EVENT_REFRESH_CHARACTERS, undefined);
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
    this.isStopped = false;
    const streaming = core.newMessage(String(core.state.speakerId));
    core.set({ streaming });
    try {
      await this.core.engine.ask((service) => service.sendMessage([{ role: 'user', msg: this.unanswered }]));
    } catch (error) {
      if (core.isClosed || core.state.streaming?.key !== streaming.key) return;
      core.alert('Error', `There was an error starting the turn: ${messageOf(error)}`);
      this.core.engine.unloadChat();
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
    const others = this.participants.filter(({ id }) => id !== speakerId).map(({ name }) => name);
    const end = speakerId === DM ? -1 : findForeignWords(fullText, others);
    this.isCut = end >= 0;
    this.core.set({ streaming: { ...streaming, message: this.isCut ? fullText.slice(0, end).trim() : fullText } });
    if (this.isCut) void this.core.engine.stopGenerating();
  }

  private hearReplyEnd(): void {
    if (this.isStopped) this.endHere();
    else {
      this.commit();
      this.passOn();
      void this.startTurn();
    }
  }

  /** An engine that has played somebody else, or knows more than what stands there, is of no more use. */
  private endHere(): void {
    const { speakerId, streaming } = this.core.state;
    if (speakerId !== DM || !streaming?.message.trim()) this.core.engine.unloadChat();
    this.giveUp();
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
    this.core.engine.unloadChat();
    this.core.set({ doing: 'Loading model', loadProgress: 0, loadEstimate: -1 });
    return this.ask();
  }

  /** The game goes on with the user. What nobody has begun to answer goes back to where it was typed. */
  private giveUp(): void {
    const { core } = this;
    if (core.isClosed) return;
    this.commit();
    const [newest, ...before] = core.state.entries;
    if (newest?.characterId === String(USER)) {
      core.set({ entries: before });
      core.putBack(newest.message);
    }
    core.set({ speakerId: USER });
    core.move('turn over');
  }
}
