import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import type { Character } from '../../models/characters/Character.ts';
import { getAllCharacters } from '../characters/getAllCharacters.ts';
import { type ProactiveChatFrequency, UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { bucketOf } from '../tasks/taskBuckets.ts';
import { messageOf } from '../utils/errors.ts';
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
  /** Those who have a personality to write from. */
  characters: readonly Character[];
  allowedIds: readonly string[];
  scheduled: readonly ScheduledDream[];
  isBusy: boolean;
  status: string | null;
}

/** Who may write first, and how often. `t` translates. */
export class DreamSettings {
  readonly state = createStore<DreamSettingsState>(() => ({
    isLoaded: false,
    frequency: 'moderate',
    characters: [],
    allowedIds: [],
    scheduled: [],
    isBusy: false,
    status: null,
  }));

  constructor(private readonly t: (text: string) => string) {}

  load(): Promise<void> {
    return this.attempt(async () => {
      const [frequency, all, ids] = await Promise.all([
        UserSettingsService.getSetting(PROACTIVE_CHAT_FREQUENCY_SETTING),
        getAllCharacters(),
        UserSettingsService.getSetting(PROACTIVE_CHAT_ALLOWED_CHARACTERS_SETTING),
      ]);
      const characters = all.filter(({ charCard }) => charCard.data.personality);
      const allowedIds = ids.filter((id) => all.some((character) => character.id === id));
      this.state.setState({ frequency, characters, allowedIds, isLoaded: true });
      await UserSettingsService.saveSetting(PROACTIVE_CHAT_ALLOWED_CHARACTERS_SETTING, allowedIds);
      await this.readScheduled();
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
    // At once, so that the next press starts from it.
    this.state.setState({ allowedIds: changed });
    return this.attempt(async () => {
      await UserSettingsService.saveSetting(PROACTIVE_CHAT_ALLOWED_CHARACTERS_SETTING, changed).catch((error) => {
        this.state.setState({ allowedIds });
        throw error;
      });
    });
  }

  /** Lets characters write now. */
  async scheduleDreams(): Promise<void> {
    this.state.setState({ isBusy: true, status: 'Scheduling dreams...' });
    await this.attempt(async () => {
      // Who asks for messages now wants another try.
      for (const { id } of await failedDreams()) await TaskMgrService.forgetFailure(id);
      await DreamService.scheduleDreams(true, (status) => this.state.setState({ status }));
      await this.readScheduled();
      const [failed] = await failedDreams();
      if (failed) throw new Error(failed.error);
    });
    this.state.setState({ isBusy: false, status: null });
  }

  private async readScheduled(): Promise<void> {
    const dreams = await DreamService.getQueuedDreams();
    const scheduled = dreams.map(({ notice, at }) => ({
      id: notice.id,
      characterName: notice.title || 'Unknown',
      timestamp: at,
    }));
    this.state.setState({ scheduled });
  }

  private async attempt(work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      phone.alerts.show(this.t('Error'), messageOf(error)).catch(console.error);
    }
  }
}

const failedDreams = async () =>
  (await TaskMgrService.getFailedTasks()).filter(({ id }) => bucketOf(id).key === 'dream');
