import { messageOf } from '../../utils/errors.ts';
import type { ChatCore } from './ChatCore.ts';

const reported = new Set<string>();

/** Memories and documents are optional: when they fail, the chat continues. Each reason is shown to the user once. */
export async function continueOnFailure<Result>(
  core: Pick<ChatCore, 'alert'>,
  work: () => Promise<Result>,
): Promise<Result | undefined> {
  try {
    return await work();
  } catch (error) {
    const reason = messageOf(error);
    if (reported.has(reason)) console.warn('The chat continues without memories or documents:', reason);
    else core.alert('This chat goes on without memories or documents', error);
    reported.add(reason);
    return undefined;
  }
}
