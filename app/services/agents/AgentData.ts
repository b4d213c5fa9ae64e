import type { ITool } from './tools/ITool.ts';
import type { AgentTrigger } from './triggers/AgentTrigger.ts';

/** An agent as it is stored: what triggers it, and which tools it then runs one after the other. */
export interface AgentData {
  /** Also the name of its file. */
  id: string;
  name: string;
  description: string;
  /** Part of the chat's system prompt while the agent is enabled. */
  systemPrompt?: string | null;
  version: number;
  enabled: boolean;
  triggers: AgentTrigger[];
  toolsData: ITool[];
  /** It comes from a file, so perhaps from a stranger. Earlier versions haven't noted it. */
  isImported?: boolean;
}
