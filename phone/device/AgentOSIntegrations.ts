import { writeFile } from 'node:fs/promises';
import type { AgentOSIntegrations } from '../ports/AgentOSIntegrations.ts';
import type { Notices } from '../ports/notices.ts';
import type { DeviceContext } from './context.ts';
import { fileError } from './shared/AppPaths.ts';
import { DOWNLOADS_FOLDER, type SharedStorage } from './shared/sharedStorage.ts';

const TIMER = { channelId: 'veyra-events', category: 'alarm', importance: 4, pressAction: 'default' } as const;

const LONGEST_NAME = 60;

/** Creates notes and timers in place of a phone's other apps. */
export function createAgentOSIntegrations(
  { appPaths }: DeviceContext,
  notices: Pick<Notices, 'schedule'>,
  storage: SharedStorage,
): AgentOSIntegrations {
  return {
    async createNote(title, content) {
      const temporary = appPaths.temporary();
      await writeFile(temporary, content).catch((error) => {
        throw fileError(error, title);
      });
      const name = `${fileNameOf(title)}.txt`;
      await storage.save(DOWNLOADS_FOLDER, name, temporary);
      return name;
    },
    async setTimer(seconds, label) {
      if (!(seconds >= 1)) throw new Error('A timer needs at least one second');
      return notices.schedule({ ...TIMER, title: label }, { at: Date.now() + seconds * 1000 });
    },
  };
}

/** Models write the titles. Replaces characters that file names can't contain, and shortens long titles. */
const fileNameOf = (title: string) =>
  [...title.replace(/[\p{Cc}\\/]+/gu, ' ')].slice(0, LONGEST_NAME).join('').trim() || 'Note';
