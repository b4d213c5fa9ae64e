import { phone } from '../../../../phone/ports/phone.ts';
import { cutToFit } from '../../chat/context/contextRoom.ts';
import type { AgentExecutionContext, InterimResult, ToolResult } from '../../chat/context/contextSources.ts';
import { draftKeysOf } from '../../chat/turns/Draft.ts';
import { ownValue } from '../../utils/values.ts';
import type { KeptWish } from '../wishes/keptWish.ts';
import { textOf } from './textOf.ts';

/** In bytes. */
const USUAL_ROOM = 1 << 16;

type Chat = Pick<AgentExecutionContext, 'sessionId'>;

/** What came of a tool with a lasting effect. */
interface DoneTool {
  /** What it has shown of its work. */
  card: InterimResult | null;
  output: unknown;
}

/** What agents have done for a message of the user. */
export interface DoneWork {
  /** The message. */
  text?: string;
  /** By the names of their work. */
  tools: Record<string, DoneTool>;
  /** What the model got, and the user saw. Missing while the agents are at work, and after a stop. */
  results?: ToolResult[];
  cards?: InterimResult[];
  /** What they still wait for. */
  wish?: KeptWish | null;
}

/**
 * Key of the work for a chat's newest message. It is stored, because the user may ask for another reply, or send the message
 * again, after opening the chat again.
 */
const keyOf = ({ sessionId }: Chat) => draftKeysOf(sessionId).doneTools;

/** Of several messages that came back unsent, each line has the work of one. */
export const readWorks = (lines: string): DoneWork[] =>
  lines
    .split('\n')
    .filter((line) => line.startsWith('{'))
    .map((line) => ({ tools: {}, ...JSON.parse(line) }));

export const readDone = async (chat: Chat): Promise<DoneWork | undefined> =>
  readWorks((await phone.store.get(keyOf(chat))) ?? '')[0];

/** For an unanswered message that comes back: the work that belongs to its words. */
export async function returnedWork(chat: Chat, words: string): Promise<string> {
  const works = readWorks((await phone.store.get(keyOf(chat))) ?? '');
  return works
    .filter(({ text }) => text && words.includes(text))
    .map((work) => JSON.stringify(work))
    .join('\n');
}

/** It is sent again, and its agents may not come to read it. */
export async function keepReturned(chat: Chat, works: string): Promise<void> {
  if (works) await phone.store.set(keyOf(chat), works);
}

/** Undefined if it hasn't run. */
export const findDone = async (chat: Chat, work: string): Promise<DoneTool | undefined> =>
  ownValue((await readDone(chat))?.tools ?? {}, work);

export async function rememberDone(context: AgentExecutionContext, work: string, done: DoneTool): Promise<void> {
  const { tools = {} } = (await readDone(context)) ?? {};
  const text = context.is_output ? {} : { text: context.originalInput };
  const output = cutToRoom(done.output, context);
  await changeDone(context, { ...text, tools: { ...tools, [work]: { ...done, output } } });
}

/** As much of a result as the model gets. */
export const cutToRoom = (output: unknown, { room = USUAL_ROOM }: Pick<AgentExecutionContext, 'room'>): string =>
  cutToFit(textOf(output), room);

export async function changeDone(chat: Chat, changes: Partial<DoneWork>): Promise<void> {
  const work: DoneWork = { tools: {}, ...(await readDone(chat)), ...changes };
  await phone.store.set(keyOf(chat), JSON.stringify(work));
}

export const forgetDone = (chat: Chat): Promise<void> => phone.store.remove(keyOf(chat));
