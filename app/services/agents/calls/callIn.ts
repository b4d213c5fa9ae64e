import type { AgentExecutionContext } from '../../chat/context/contextSources.ts';
import { toolCallOf } from '../../chat/turns/replyMarks.ts';

type Speaker = Pick<AgentExecutionContext, 'is_output'>;

const OPENING = '<tool_call>';
const CLOSING = '</tool_call>';

/** The tool call in a text. In a user's message, a call among other words is only quoted and doesn't count. */
export function callIn(text: string, { is_output }: Speaker): ReturnType<typeof toolCallOf> {
  const call = toolCallOf(text);
  return is_output || call?.whole === text.trim() ? call : undefined;
}

/** Removes quoted calls from a user's message, so that texts in them trigger no agents. */
export function withoutQuotedCalls(text: string, speaker: Speaker): string {
  if (speaker.is_output || callIn(text, speaker)) return text;
  const [before = '', ...others] = text.split(OPENING);
  const afterCalls = others.map((other) => {
    const end = other.indexOf(CLOSING);
    return end < 0 ? OPENING + other : other.slice(end + CLOSING.length);
  });
  return before + afterCalls.join('');
}
