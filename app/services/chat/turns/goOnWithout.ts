import { messageOf } from '../../utils/errors.ts';
import type { ChatCore } from './ChatCore.ts';

const told = new Set<string>();

/** Memories and documents only add to a chat: when they fail it goes on, and the user hears of each reason once. */
export async function goOnWithout<Result>(
  core: Pick<ChatCore, 'alert'>,
  work: () => Promise<Result>,
): Promise<Result | undefined> {
  try {
    return await work();
  } catch (error) {
    const reason = messageOf(error);
    if (told.has(reason)) console.warn('The chat goes on without memories or documents:', reason);
    else core.alert('This chat goes on without memories or documents', error);
    told.add(reason);
    return undefined;
  }
}
