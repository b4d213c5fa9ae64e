import type { AgentExecutionContext } from '../../chat/context/contextSources.ts';
import { isConfirmed } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';

const LONGEST_MS = 60_000;

/** Servers at home that the user let agents reach, until the app ends. */
const allowed = new Set<string>();

interface Way {
  publicOnly: boolean;
  signal: AbortSignal;
}

/**
 * Asks an address that a model, a page or somebody else's agent may have made up. It may lie at home only where the user
 * has written it himself, or says so now; one that leads there from elsewhere only when he says so. Ends with the chat's
 * signal, or after a minute.
 */
export async function reachOutside<Answer>(
  address: string,
  context: AgentExecutionContext,
  ask: (way: Way) => Promise<Answer>,
  /** The user has entered it in some other place than the chat. */
  isOwn = false,
): Promise<Answer> {
  const reach = (publicOnly: boolean) => withinAMinute(context.abortSignal, (signal) => ask({ publicOnly, signal }));
  const host = URL.canParse(address) ? new URL(address).host : address;
  if (allowed.has(host)) return reach(false);
  try {
    return await reach(true);
  } catch (error) {
    const reason = messageOf(error);
    if (!reason.includes('home network')) throw error;
    const isAtHome = reason.startsWith(`${host} lies in`);
    if (isAtHome && (isOwn || isWrittenByUser(address, context))) return reach(false);
    const question = `An agent wants to open ${address}, which leads into your home network.`;
    if (!(await isConfirmed('Open your home network?', question, { text: 'Allow' }))) throw error;
    allowed.add(host);
    return reach(false);
  }
}

function isWrittenByUser(address: string, { chatHistory, originalInput, is_output }: AgentExecutionContext): boolean {
  const written = chatHistory.filter(({ fromUser }) => fromUser).map(({ message }) => message);
  if (originalInput && !is_output) written.push(originalInput);
  return written.some((message) => message.split(/\s+/).includes(address));
}

/** For services that should have answered by then. */
export async function withinAMinute<Answer>(
  stop: AbortSignal | null,
  ask: (signal: AbortSignal) => Promise<Answer>,
): Promise<Answer> {
  const limit = AbortSignal.timeout(LONGEST_MS);
  try {
    return await ask(stop ? AbortSignal.any([stop, limit]) : limit);
  } catch (error) {
    if (limit.aborted) throw new Error('No answer came within a minute');
    throw error;
  }
}
