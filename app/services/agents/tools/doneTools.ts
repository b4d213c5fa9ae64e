import { phone } from '../../../../phone/ports/phone.ts';
import type { AgentExecutionContext, InterimResult } from '../../chat/context/contextSources.ts';
import { draftKeysOf } from '../../chat/turns/Draft.ts';
import { ownValue } from '../../utils/values.ts';

type Chat = Pick<AgentExecutionContext, 'sessionId'>;

/**
 * Key of the tools with lasting effects that have run for a chat's newest message. It is stored, because the user may ask
 * for another reply after opening the chat again.
 */
const keyOf = ({ sessionId }: Chat) => draftKeysOf(sessionId).doneTools;

type Done = Record<string, InterimResult | null>;

async function readDone(chat: Chat): Promise<Done> {
  const stored = await phone.store.get(keyOf(chat));
  return stored?.startsWith('{') ? JSON.parse(stored) : {};
}

/** What the tool has shown of its work; undefined if it hasn't run. */
export const findDone = async (chat: Chat, toolId: string): Promise<InterimResult | null | undefined> =>
  ownValue(await readDone(chat), toolId);

export async function rememberDone(chat: Chat, toolId: string, card: InterimResult | null): Promise<void> {
  await phone.store.set(keyOf(chat), JSON.stringify({ ...(await readDone(chat)), [toolId]: card }));
}

export const forgetDone = (chat: Chat): Promise<void> => phone.store.remove(keyOf(chat));
