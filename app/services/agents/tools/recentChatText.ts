import type { AgentExecutionContext } from '../../chat/context/contextSources.ts';
import { getLastFewChatHistoriesAsString } from '../../utils/text.ts';

/** The last messages, the newest first. */
export const recentChatText = ({ chatHistory }: AgentExecutionContext): string =>
  getLastFewChatHistoriesAsString([...chatHistory].reverse());
