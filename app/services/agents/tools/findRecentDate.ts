import type { AgentExecutionContext } from '../../chat/context/contextSources.ts';
import { askForDate } from '../../utils/tagger/askTagger.ts';

const RECENT_MESSAGES = 5;

/** The last date or time in the chat that isn't before `earliest`. The user's messages are searched first. */
export async function findRecentDate(
  { chatHistory }: AgentExecutionContext,
  earliest: Date | number = Date.now(),
): Promise<Date | null> {
  const recent = chatHistory.slice(0, RECENT_MESSAGES);
  const users = recent.filter(({ fromUser }) => fromUser);
  for (const { message } of [...users, ...recent.filter(({ fromUser }) => !fromUser)]) {
    const date = await askForDate('findComingDate', message);
    if (date && date.getTime() >= Number(earliest)) return date;
  }
  return null;
}
