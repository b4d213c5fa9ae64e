import type { AgentExecutionContext } from '../../chat/context/contextSources.ts';
import { askForTime, namesAnyTime } from '../../utils/tagger/askTagger.ts';
import type { MeantTime } from '../../utils/tagger/time/readTime.ts';
import { withoutThoughts } from '../../utils/text.ts';

const RECENT_MESSAGES = 5;

/**
 * The last coming day or time in the chat. The user's messages are searched first. Null if it isn't sure: an earlier one would
 * be wrong.
 */
export async function findRecentTime(
  { chatHistory }: AgentExecutionContext,
  isWanted = (_: MeantTime) => true,
): Promise<MeantTime | null> {
  const recent = chatHistory.slice(0, RECENT_MESSAGES);
  const users = recent.filter(({ fromUser }) => fromUser);
  for (const { message } of [...users, ...recent.filter(({ fromUser }) => !fromUser)]) {
    const said = withoutThoughts(message);
    const time = await askForTime(said);
    if (time ? isWanted(time) : await namesAnyTime(said)) return time;
  }
  return null;
}
