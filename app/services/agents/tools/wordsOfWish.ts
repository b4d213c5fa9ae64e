import type { AgentExecutionContext } from '../../chat/context/contextSources.ts';
import type { TriggerResult } from './ITool.ts';

/** What the user has asked for: by default their newest message. */
export const wordsOfWish = (
  { words }: Pick<TriggerResult, 'words'>,
  { chatHistory }: Pick<AgentExecutionContext, 'chatHistory'>,
): string => words ?? chatHistory.find(({ fromUser }) => fromUser)?.message ?? '';
