import { Database } from '../database/Database.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { dreams, memories, references, taskQueue } from './workers.ts';

const DEFAULT_LIMIT = 100;

/** One collection pass: results of finished model jobs are taken in and new jobs queued. The limit holds for each step. */
export async function runCollectTasksProcess(limit = DEFAULT_LIMIT): Promise<void> {
  const isIdle = await UserSettingsService.getSetting(UserSettingKey.DO_NOT_PROCESS_BG_TASKS_WHEN_IDLE);
  if (isIdle || !taskQueue.backgroundTasksEnabled) return;
  await Database.getInstance();
  const apps = await UserSettingsService.getEnabledApps();

  if (apps.includes('LongTermMemoryScreen')) {
    await timed('long term memory conversation summary', () => memories.runMemoryProcess?.(false, undefined, limit));
  }
  if (apps.includes('DreamAppScreen')) await timed('dream schedule', () => dreams.scheduleDreams?.(false));
  if (apps.includes('ReferencesAppScreen')) {
    await timed('reference digest', () => digestReferences(limit), 'reference documents digest');
  }

  console.log('kicking off background task queue');
  await taskQueue.kickOffBackgroundTaskQueue?.();
  console.log('finished running collect tasks process');
}

/** Each document again until it has nothing new, and none once the user needs the phone. */
async function digestReferences(limit: number): Promise<void> {
  const database = await Database.getInstance();
  for (const { id } of await database.REFERENCES.getAllReferenceDocs()) {
    let hasMore = true;
    while (hasMore && taskQueue.backgroundTasksEnabled) {
      hasMore = (await references.runDigestProcess?.(id, false, undefined, limit)) ?? false;
    }
  }
}

async function timed(name: string, work: () => Promise<void> | undefined, fullName = name): Promise<void> {
  console.log(`Running ${fullName} process`);
  const started = Date.now();
  await work();
  console.log(`Finished ${name} process... ${Date.now() - started}ms`);
}
