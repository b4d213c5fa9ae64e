import { inTurn } from '../../../phone/ports/inTurn.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { Database } from '../database/Database.ts';
import { cancelMessageNotices } from '../notifications/cancelProactiveMessages.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { DREAM_PASS, findDreamTasksOf } from './dreamTasks.ts';

const nextTimeKey = (characterId: string) => `dream_nextTime_${characterId}`;

/**
 * Deletes what a character has prepared to write, and its messages that aren't due yet: they may be about something that
 * is over. The next pass writes anew.
 */
export function dropPrepared(characterId: string): Promise<void> {
  return inTurn(DREAM_PASS, async () => {
    for (const id of await findDreamTasksOf(characterId)) await TaskMgrService.removeTask(id);
    // The talk has gone on past this time.
    if ((await droppedTime(characterId)) <= Date.now()) await phone.store.remove(nextTimeKey(characterId));
    const database = await Database.getInstance();
    const messages = await database.findUnreadMessagesByCharacterId(characterId);
    for (const { id, timestamp } of messages.filter((message) => message.timestamp > Date.now())) {
      await phone.store.set(nextTimeKey(characterId), String(timestamp));
      await database.deleteUnreadMessageById(id);
      await cancelMessageNotices([id]);
    }
  });
}

/**
 * Schedules a message with the time of the dropped one before it. If that has passed while the app was closed, the message
 * comes at once: otherwise who talks every day would never get one.
 */
export async function atDroppedTime(
  characterId: string,
  schedule: (time?: number) => Promise<boolean>,
): Promise<boolean> {
  const time = await droppedTime(characterId);
  const isScheduled = await schedule(time || undefined);
  if (isScheduled && time) await phone.store.remove(nextTimeKey(characterId));
  return isScheduled;
}

const droppedTime = async (characterId: string) => Number(await phone.store.get(nextTimeKey(characterId)));
