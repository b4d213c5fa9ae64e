import { phone } from '../../../../phone/ports/phone.ts';
import type { AgentExecutionContext } from '../../chat/context/contextSources.ts';
import { draftKeysOf } from '../../chat/turns/Draft.ts';

type Chat = Pick<AgentExecutionContext, 'sessionId'>;

/**
 * Key of the tools with lasting effects that have run for a chat's newest message. It is stored, because the user may ask
 * for another reply after opening the chat again.
 */
const keyOf = ({ sessionId }: Chat) => draftKeysOf(sessionId).doneTools;

const readDone = async (chat: Chat): Promise<string[]> => ((await phone.store.get(keyOf(chat))) ?? '').split(' ');

export const hasDone = async (chat: Chat, toolId: string): Promise<boolean> => (await readDone(chat)).includes(toolId);

export async function rememberDone(chat: Chat, toolId: string): Promise<void> {
  await phone.store.set(keyOf(chat), [...new Set([...(await readDone(chat)), toolId])].join(' ').trim());
}

export const forgetDone = (chat: Chat): Promise<void> => phone.store.remove(keyOf(chat));
