import type { AgentExecutionContext } from '../../chat/context/contextSources.ts';
import { askForTime } from '../../utils/tagger/askTagger.ts';
import type { MeantTime } from '../../utils/tagger/time/readTime.ts';

const RECENT_MESSAGES = 5;

/** The last coming day or time in the chat that fits. The user's messages are searched first. */
export async function findRecentTime(
  { chatHistory }: AgentExecutionContext,
  isFitting: (time: MeantTime) => boolean = () => true,
): Promise<MeantTime | null> {
  const recent = chatHistory.slice(0, RECENT_MESSAGES);
  const users = recent.filter(({ fromUser }) => fromUser);
  for (const { message } of [...users, ...recent.filter(({ fromUser }) => !fromUser)]) {
    const time = await askForTime(message);
    if (time && isFitting(time)) return time;
  }
  return null;
}
