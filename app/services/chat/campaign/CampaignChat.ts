import { phone } from '../../../../phone/ports/phone.ts';
import { EVENT_HISTORY_CLEARED, EVENT_REFRESH_CHARACTERS } from '../../../config/channels.ts';
import { t } from '../../../i18n/translation.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import { createSimpleCharacter } from '../../roleplay/createSimpleCharacter.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import { translateError } from '../../utils/alerts.ts';
import { UnsavedDraft } from '../../utils/UnsavedDraft.ts';
import { areObjectsEqual } from '../../utils/values.ts';
import type { ChatService } from '../ChatService.ts';
import { sessionFileOf } from '../replies/sessionFileOf.ts';
import type { ChatStart } from '../replies/startREPL.ts';
import { Chat } from '../turns/Chat.ts';
import { ChatCore, type ChatCoreOptions } from '../turns/ChatCore.ts';
import { type ChatState, NEW_CHAT } from '../turns/ChatState.ts';
import { readPreferences } from '../turns/preferences.ts';
import type { ScreenRequest } from '../turns/ScreenRequest.ts';
import { UserEngine } from '../turns/UserEngine.ts';
import type { Campaign } from './Campaign.ts';
import { CAMPAIGN_GAME, readKeptGame } from './keptCampaign.ts';
import {
  buildTurnPrompt,
  type CampaignParticipant,
  DM,
  findForeignWords,
  findParticipant,
  listParticipants,
  seenBy,
  USER,
} from './seenBy.ts';

export interface CampaignState extends ChatState {
  /** Whose turn it is. */
  speakerId: number;
  /** Shown during the model's turns. */
  doing: 'Loading model' | 'Thinking' | 'DM replying';
}

const START: CampaignState = {
  ...NEW_CHAT,
  speakerId: USER,
  doing: 'Loading model',
};

/** Only the running game is stored, and not as messages. */
class CampaignCore extends ChatCore<CampaignState> {
  /** The user has agreed to end the game. */
  isOver = false;

  override setInput(inputText: string): void {
    this.set({ inputText });
  }

  override preventsLeaving(leave: () => void): boolean {
    return this.state.entries.length > 1 && super.preventsLeaving(leave);
  }

  override async askToLeave(): Promise<number> {
    const pressed = await this.ask('Confirm Exit', "This game isn't saved. Leave it?", ['Cancel', 'OK']);
    this.isOver = pressed === 1;
    return pressed;
  }

  /** The game stays below the screen: the user comes back to it, not to the list of games. */
  override request(request: ScreenRequest): Promise<void> {
    const stays = request.kind === 'replace' && request.screen !== 'ChatScreen';
    return super.request(stays ? { kind: 'open', screen: request.screen } : request);
  }
}

/**
 * A tabletop game. The game master speaks after each player: the user, DM, 1, DM, 2, DM, and round again. An entry's
 * `characterId` is the participant's id.
 */
export class CampaignChat extends Chat<CampaignState, CampaignCore> {
  readonly participants: readonly CampaignParticipant[];
  private readonly userEngine = new UserEngine();
  private readonly kept = new UnsavedDraft(CAMPAIGN_GAME);
  /** The player who speaks after the game master. */
  private nextId = USER;
  /** What has been said since the engine spoke last. */
  private unanswered = '';
  /** The rest of the reply is ignored. */
  private isCut = false;
  private isStopped = false;

  constructor(
    private readonly campaign: Campaign,
    options: ChatCoreOptions,
  ) {
    super(new CampaignCore(`dnd${DM}`, START, options));
    const { core } = this;
    this.participants = listParticipants(campaign.players);
    core.set({ entries: [core.newMessage(String(DM), campaign.firstMessage)] });
    core.engine.client = {
      prepareStart: () => this.prepareStart(),
      onLoaded: () => this.onLoaded(),
      onPiece: (_piece, fullText) => this.onPiece(fullText),
      onReplyEnd: () => this.onReplyEnd(),
      onLost: () => this.giveUp(),
    };
  }

  /** The game is kept, unless the user has agreed to end it. */
  override async close(): Promise<void> {
    const { core, kept } = this;
    if (core.isClosed) return;
    this.giveUp();
    // Before the engine ends: it stores what it has read, unless the file is gone.
    const settled = core.isOver ? this.forget() : kept.flush();
    await super.close();
    await settled;
  }

  /** Deletes the game, also what a local engine has read of it for each participant. */
  private async forget(): Promise<void> {
    const files = this.participants.map(({ id }) => sessionFileOf(`dnd${id}`));
    const deleted = files.map((file) => phone.files.delete(file).catch(console.error));
    await Promise.all([this.kept.delete(), ...deleted]);
  }

  comeBack(): Promise<void> {
    const { core } = this;
    return this.attempt(async () => {
      if (!(await this.userEngine.hasChanged())) return;
      await core.untilReplied();
      core.move('engine changed');
      await this.startEngine();
    });
  }

  /** With an empty text the user passes. */
  async sendMessage(): Promise<void> {
    const { core } = this;
    const { phase, inputText, entries } = core.state;
    if (phase !== "user's turn") return;
    const [, player] = this.participants;
    if (!player) return core.alert('Error', `Current player ${USER} not found`);
    core.move('turn begun');
    core.set({ inputText: '', entries: [core.newMessage(String(USER), inputText), ...entries] });
    this.switchSpeaker();
    this.unanswered = `${player.name}: ${inputText}`;
    core.set({ doing: 'DM replying' });
    await this.ask();
  }

  /** The text that has arrived stays, and it is the user's turn. */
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
    core.resources.add(deviceEvents.on(EVENT_HISTORY_CLEARED, () => void this.attempt(() => this.end())));
    this.applyPreferences(await readPreferences());
    await this.goOn();
    await this.startEngine();
  }

  /** "Clear History" ends the game too, which may lie below the settings. */
  private async end(): Promise<void> {
    this.core.isOver = true;
    await this.core.request({ kind: 'close' });
    await this.close();
  }

  private async goOn(): Promise<void> {
    const { core, campaign, kept } = this;
    const game = await readKeptGame();
    if (game && areObjectsEqual(game.campaign, campaign)) {
      core.set({ entries: game.entries });
      core.putBack(game.inputText);
      this.takeBack();
    }
    const keep = ({ entries, inputText }: CampaignState, before: CampaignState) => {
      if (entries === before.entries && inputText === before.inputText) return;
      kept.save(() => ({ campaign, entries, inputText }));
    };
    core.resources.add(core.store.subscribe(keep));
  }

  protected override refreshLists(): void {
    deviceEvents.emit(EVENT_REFRESH_CHARACTERS, undefined);
  }

  private async startEngine(): Promise<void> {
    const { core } = this;
    core.set({ engineError: null, doing: 'Loading model', loadProgress: 0, loadEstimate: -1 });
    await core.engine.startRepl();
    if (core.state.engineError !== null) this.giveUp();
  }

  /** The game from the speaker's point of view. During the user's turn the engine is the game master. */
  private async prepareStart(): Promise<Omit<ChatStart, 'onReady'>> {
    const { participants } = this;
    const { speakerId } = this.core.state;
    const speaker = findParticipant(participants, speakerId === USER ? DM : speakerId);
    findParticipant(participants, USER);
    const { history, unanswered } = this.seenBy(speaker.id);
    this.unanswered = unanswered;
    return {
      ...(await this.userEngine.use()),
      sessionId: `dnd${speaker.id}`,
      promptCacheId: 'dnd',
      systemPrompt: buildTurnPrompt(speaker, participants),
      history,
      character: createSimpleCharacter({
        ...speaker,
        id: String(speaker.id),
        type: speaker.id === DM ? 'dm' : 'roleplay',
      }),
    };
  }

  private seenBy(viewerId: number) {
    const log = this.core.state.entries.map(({ characterId, message }) => ({ playerId: Number(characterId), message }));
    return seenBy(viewerId, log.reverse(), this.participants);
  }

  private async ask(): Promise<void> {
    const { core } = this;
    this.isCut = false;
    this.isStopped = false;
    const streaming = core.newMessage(String(core.state.speakerId));
    core.set({ streaming });
    // What the other players and the game master have said may lose its beginning.
    const mayBeCut = core.state.entries[0]?.characterId !== String(USER);
    try {
      // The start of the engine may change what is unanswered.
      const ask = (service: ChatService) => service.sendMessage([{ role: 'user', msg: this.unanswered, mayBeCut }]);
      if (!(await core.engine.ask(ask))) this.giveUp();
    } catch (error) {
      if (core.isClosed || core.state.streaming?.key !== streaming.key) return;
      core.alert('Error', t('There was an error starting the turn: {{error}}', { error: translateError(error) }));
      core.engine.unloadChat();
      this.giveUp();
    }
  }

  private onLoaded(): void {
    const { phase } = this.core.state;
    if (phase === "user's turn") this.core.passTurnToUser();
    else this.core.set({ doing: 'Thinking' });
  }

  private onPiece(fullText: string): void {
    const { streaming, speakerId } = this.core.state;
    if (!streaming || this.isCut) return;
    const others = this.participants.filter(({ id }) => id !== speakerId).map(({ name }) => name);
    const end = speakerId === DM ? -1 : findForeignWords(fullText, others);
    this.isCut = end >= 0;
    this.core.set({ streaming: { ...streaming, message: this.isCut ? fullText.slice(0, end).trim() : fullText } });
    if (this.isCut) void this.core.engine.stopGenerating();
  }

  private onReplyEnd(): void {
    if (this.isStopped) this.endHere();
    else {
      this.commit();
      this.switchSpeaker();
      void this.startTurn();
    }
  }

  /** The engine can continue only as game master, and only if the reply is shown as it wrote it. */
  private endHere(): void {
    const { speakerId, streaming } = this.core.state;
    if (speakerId !== DM || !streaming?.message.trim()) this.core.engine.unloadChat();
    this.giveUp();
  }

  /** An empty reply is left out. */
  private commit(): void {
    const { streaming, entries } = this.core.state;
    this.core.set({ streaming: null, entries: streaming?.message.trim() ? [streaming, ...entries] : entries });
  }

  private switchSpeaker(): void {
    const { speakerId } = this.core.state;
    if (speakerId !== DM) this.nextId = (speakerId + 1) % (this.participants.length - 1);
    this.core.set({ speakerId: speakerId === DM ? this.nextId : DM });
  }

  private async startTurn(): Promise<void> {
    const { speakerId } = this.core.state;
    // The engine was the game master in the last turn, and stays it.
    if (speakerId === USER) return this.core.passTurnToUser();
    if (!this.seenBy(speakerId).unanswered) {
      // The engine was the silent player.
      this.core.engine.unloadChat();
      this.switchSpeaker();
      return this.startTurn();
    }
    this.core.engine.unloadChat();
    this.core.set({ doing: 'Loading model', loadProgress: 0, loadEstimate: -1 });
    return this.ask();
  }

  /** It is the user's turn again. */
  private giveUp(): void {
    const { core } = this;
    if (core.isClosed) return;
    this.commit();
    this.takeBack();
    core.set({ speakerId: USER });
    core.move('turn over');
  }

  /** An unanswered message moves back into the message field. */
  private takeBack(): void {
    const { core } = this;
    const [newest, ...before] = core.state.entries;
    if (newest?.characterId !== String(USER)) return;
    core.set({ entries: before });
    core.putBack(newest.message);
  }
}
