/*
 * Runs one agent tool outside a chat, with a default record, trigger and context, so that a test
 * states only what matters to it. What the tool reports on its way is collected and returned
 * together with its result.
 */
import type { TriggerResult } from '../../app/services/agents/tools/ITool.ts';
import type { AgentExecutionContext, ToolResult } from '../../app/services/chat/context/contextSources.ts';
import { scrapeWebpage } from '../../app/services/chat/context/runTool.ts';

/**
 * What differs from a plain run. Fields given here replace the defaults one by one, and the others
 * stay.
 */
export interface Occasion {
  previous?: ToolResult;
  trigger?: Partial<TriggerResult>;
  context?: Partial<AgentExecutionContext>;
}

/** Runs a tool like an agent, and returns its result and its status reports. */
export async function runTool(toolId: string, parameters: Record<string, unknown> = {}, occasion: Occasion = {}) {
  const { createTool } = await import('../../app/services/agents/tools/createTool.ts');
  const record = { toolId, parameters, ai_decides_input: false, name: '', description: '', icon: '' };
  const reports: string[] = [];
  const cards: unknown[] = [];
  const result = await createTool(record, scrapeWebpage).execute(
    occasion.previous ?? { output: '' },
    { triggered: true, regexMatches: [], dateTime: null, ...occasion.trigger },
    {
      chatHistory: [],
      abortSignal: null,
      is_output: false,
      is_voice_mode: false,
      characterId: 'kip',
      sessionId: 'session',
      ...occasion.context,
    },
    (message, items) => {
      reports.push(message);
      // A report may come without items, and then adds no cards.
      cards.push(...(items ?? []));
    },
  );
  // `reports` and `cards` come last, so they win over fields of the same name in the result.
  return { ...result, reports, cards };
}

/** Messages of the user, newest first. */
export const said = (...messages: string[]) => ({
  chatHistory: messages.map((message) => ({ fromUser: true, message })),
});
