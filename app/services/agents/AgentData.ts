import type { ITool } from './tools/ITool.ts';
import type { AgentTrigger } from './triggers/AgentTrigger.ts';

/** An agent as the user knows and edits it: when it acts, and which tools it then runs, one after the other. */
export interface AgentData {
  /** Its file is named after it. */
  id: string;
  name: string;
  description: string;
  /** Joins the chat's system prompt while the agent is enabled. */
  systemPrompt?: string | null;
  version: number;
  enabled: boolean;
  triggers: AgentTrigger[];
  toolsData: ITool[];
}
