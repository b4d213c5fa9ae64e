import { phone } from '../../../../phone/ports/phone.ts';
import { t } from '../../../i18n/translation.ts';
import type { AgentExecutionContext } from '../../chat/context/contextSources.ts';
import { isConfirmed } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { truncate } from '../../utils/text.ts';
import { withoutClosingMarks } from './addresses.ts';

const TIMEOUT_MS = 60_000;
/** How many characters the question shows. */
const SHOWN_OF_ADDRESS = 500;
const SHOWN_OF_SENT = 200;
/** In characters. Longer messages are mostly pasted, so the user may not know the addresses in them. */
const MAX_OWN_MESSAGE_LENGTH = 200;

/** Hosts in the home network that the user has allowed since the app started. */
const allowedHomeHosts = new Set<string>();

interface RequestLimits {
  publicOnly: boolean;
  signal: AbortSignal;
}

interface Request {
  /** What is sent, to be shown to the user. */
  sent?: string;
  /** The user has entered the address elsewhere than in the chat. */
  isOwn?: boolean;
}

/** The user has refused the request, so no error needs to be shown. */
export class UserRefusal extends Error {}

/**
 * Sends a request to an address that may come from a model, a web page or an imported agent.
 * - If the model has called the tool, the user must allow the host.
 * - An address in the home network is used only if the user has written it or allows it now.
 * - A redirect into the home network is followed only if the user allows it.
 * Ends when the chat is stopped, or after a minute.
 */
export async function requestWithConsent<Answer>(
  address: string,
  context: AgentExecutionContext,
  ask: (limits: RequestLimits) => Promise<Answer>,
  { sent = '', isOwn = false }: Request = {},
): Promise<Answer> {
  const request = (publicOnly: boolean) => withinAMinute(context.abortSignal, (signal) => ask({ publicOnly, signal }));
  const host = URL.canParse(address) ? new URL(address).host : address;
  if (context.isCalled) await askForHost(host, address, sent, context);
  if (allowedHomeHosts.has(host)) return request(false);
  try {
    return await request(true);
  } catch (error) {
    const reason = messageOf(error);
    if (!reason.includes('home network')) throw error;
    const isAtHome = reason.startsWith(`${host} lies in`);
    if (isAtHome && (isOwn || isWrittenByUser(address, context))) return request(false);
    const question = 'An agent wants to open {{address}}, which leads into your home network.';
    if (!(await isConfirmed('Open your home network?', question, { text: 'Allow' }, { address }))) throw error;
    allowedHomeHosts.add(host);
    return request(false);
  }
}

/** Asks once for each host and chat. */
async function askForHost(
  host: string,
  address: string,
  sent: string,
  { hostAnswers = new Map(), abortSignal }: AgentExecutionContext,
): Promise<void> {
  let answer = hostAnswers.get(host);
  if (!answer) {
    const details = [truncate(address, SHOWN_OF_ADDRESS), truncate(sent, SHOWN_OF_SENT)].filter(Boolean).join('\n\n');
    const buttons = [{ text: 'Cancel', style: 'cancel' as const }, { text: 'Allow' }];
    answer = phone.alerts
      .show(t('Send this to {{host}}?', { host }), details, buttons, { cancelable: false })
      .then((pressed) => pressed === 1);
    hostAnswers.set(host, answer);
  }
  if (!(await answer)) throw new UserRefusal(`The user has refused requests to ${host}`);
  abortSignal?.throwIfAborted();
}

function isWrittenByUser(address: string, { chatHistory, originalInput, is_output }: AgentExecutionContext): boolean {
  const written = chatHistory.filter(({ fromUser }) => fromUser).map(({ message }) => message);
  if (originalInput && !is_output) written.push(originalInput);
  return written
    .map((message) => message.trim())
    .filter((message) => message.length <= MAX_OWN_MESSAGE_LENGTH && !message.includes('\n'))
    .flatMap((message) => message.split(/\s+/))
    .some((word) => withoutClosingMarks(word.replace(/^[("'<[]+/, '')) === address);
}

export async function withinAMinute<Answer>(
  stop: AbortSignal | null,
  ask: (signal: AbortSignal) => Promise<Answer>,
): Promise<Answer> {
  const limit = AbortSignal.timeout(TIMEOUT_MS);
  try {
    return await ask(stop ? AbortSignal.any([stop, limit]) : limit);
  } catch (error) {
    if (limit.aborted) throw new Error('No answer came within a minute');
    throw error;
  }
}
