import { createStore } from 'zustand/vanilla';
import type { Character } from '../../models/characters/Character.ts';
import { readLibrary } from '../characters/getAllCharacters.ts';
import { Database } from '../database/Database.ts';
import { type ProactiveChatFrequency, UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { findJobEngine } from '../tasks/findJobEngine.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { bucketOf } from '../tasks/taskBuckets.ts';
import { tellError } from '../utils/alerts.ts';
import { getFirstName } from '../utils/text.ts';
import { DreamService } from './DreamService.ts';

const { PROACTIVE_CHAT_FREQUENCY_SETTING, PROACTIVE_CHAT_ALLOWED_CHARACTERS_SETTING } = UserSettingKey;

export interface ScheduledDream {
  id: string;
  characterName: string;
  timestamp: number;
}

interface DreamSettingsState {
  isLoaded: boolean;
  frequency: ProactiveChatFrequency;
  /** Only characters with a personality can write. */
  characters: readonly Character[];
  allowedIds: readonly string[];
  scheduled: readonly ScheduledDream[];
  /** First names of allowed characters whose last message the user hasn't read. They write nothing before. */
  unread: readonly string[];
  /** An allowed character has no model on this device, which it needs to write. */
  needsModel: boolean;
  isBusy: boolean;
  status: string | null;
}

/** Which characters may write first, and how often. */
export class DreamSettings {
  readonly state = createStore<DreamSettingsState>(() => ({
    isLoaded: false,
    frequency: 'moderate',
    characters: [],
    allowedIds: [],
    scheduled: [],
    unread: [],
    needsModel: false,
    isBusy: false,
    status: null,
  }));

  load(): Promise<void> {
    return this.attempt(async () => {
      const [frequency, { everybody, offered }, ids] = await Promise.all([
        UserSettingsService.getSetting(PROACTIVE_CHAT_FREQUENCY_SETTING),
        readLibrary(),
        UserSettingsService.getSetting(PROACTIVE_CHAT_ALLOWED_CHARACTERS_SETTING),
      ]);
      const characters = offered.filter(({ charCard }) => charCard.data.personality);
      // Hidden characters stay allowed.
      const allowedIds = ids.filter((id) => everybody.some((character) => character.id === id));
      this.state.setState({ frequency, characters, allowedIds });
      try {
        await Promise.all([this.lookForModels(), this.readScheduled()]);
      } finally {
        this.state.setState({ isLoaded: true });
      }
      await UserSettingsService.saveSetting(PROACTIVE_CHAT_ALLOWED_CHARACTERS_SETTING, allowedIds);
    });
  }

  setProactiveChatFrequency(frequency: ProactiveChatFrequency): Promise<void> {
    return this.attempt(async () => {
      await UserSettingsService.saveSetting(PROACTIVE_CHAT_FREQUENCY_SETTING, frequency);
      this.state.setState({ frequency });
    });
  }

  toggleAllowedProactiveCharacter(id: string): Promise<void> {
    const { allowedIds } = this.state.getState();
    const others = allowedIds.filter((other) => other !== id);
    const changed = others.length < allowedIds.length ? others : [...allowedIds, id];
    // Shown at once, so that the next press is based on it.
    this.state.setState({ allowedIds: changed });
    return this.attempt(async () => {
      await UserSettingsService.saveSetting(PROACTIVE_CHAT_ALLOWED_CHARACTERS_SETTING, changed).catch((error) => {
        this.state.setState({ allowedIds });
        throw error;
      });
      if (changed === others) await DreamService.dropPrepared(id);
      await this.readScheduled();
      await this.lookForModels();
    });
  }

  /** Lets characters write now instead of in the background. */
  async scheduleDreams(): Promise<void> {
    this.state.setState({ isBusy: true, status: 'Scheduling dreams...' });
    await this.attempt(async () => {
      // Failed tasks are tried again.
      for (const { id } of await failedDreams()) await TaskMgrService.forgetFailure(id);
      await DreamService.scheduleDreams(true, (status) => this.state.setState({ status }));
      await this.readScheduled();
      const [failed] = await failedDreams();
      if (failed) throw new Error(failed.error);
    });
    this.state.setState({ isBusy: false, status: null });
  }

  private async lookForModels(): Promise<void> {
    const { allowedIds } = this.state.getState();
    const engines = await Promise.all(allowedIds.length ? allowedIds.map(findJobEngine) : [findJobEngine()]);
    this.state.setState({ needsModel: engines.includes(undefined) });
  }

  private async readScheduled(): Promise<void> {
    const dreams = await DreamService.getQueuedDreams();
    const scheduled = dreams.map(({ notice, at }) => ({
      id: notice.id,
      characterName: notice.title || 'Unknown',
      timestamp: at,
    }));
    const messages = await (await Database.getInstance()).getAllUnreadMessages(0, -1);
    const writers = new Set(messages.map(({ characterId }) => characterId));
    const { characters, allowedIds } = this.state.getState();
    const waiting = characters.filter(({ id }) => allowedIds.includes(id) && writers.has(id));
    this.state.setState({ scheduled, unread: waiting.map(({ charCard }) => getFirstName(charCard.data.name)) });
  }

  private async attempt(work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      tellError(error);
    }
  }
}

const failedDreams = async () =>
  (await TaskMgrService.getFailedTasks()).filter(({ id }) => bucketOf(id).key === 'dream');
