import { ownValue } from '../../utils/values.ts';
import type { Intent } from '../intents/INTENT.ts';

/** In the order in which the editor offers them. */
export enum AgentTriggerType {
  ON_INTENT = 'on_intent',
  ON_REGEX = 'on_regex',
  ON_PHRASE = 'on_phrase',
  ON_DATETIME = 'on_datetime',
  ON_MCP_TOOL = 'on_mcp_tool',
  ON_VEYRA_TOOL = 'on_veyra_tool',
  ON_VOICE_MODE = 'on_voice_mode',
}

/** What each type of trigger looks for; a type has only its own fields. */
export interface AgentTriggerData {
  intent?: Intent;
  /** "/pattern/flags", or a pattern alone. */
  regex?: string;
  /** Looks at the model's replies in place of the user's messages. */
  trigger_on_output?: boolean;
  phrase?: string;
  /** An MCP server's description of the tool, as JSON. */
  tool_json?: string;
  tool_id?: string;
}

/** One "OR" must hold if there are any, every "AND", and no "NOT". False only contributes its matches. */
export type Exclusivity = 'OR' | 'AND' | 'NOT' | false;

export interface AgentTrigger {
  /** Files may hold types that this version doesn't know. */
  type: AgentTriggerType | (string & {});
  data?: AgentTriggerData;
  exclusivity: Exclusivity;
}

const EXAMPLE_TOOL = {
  name: 'no_op',
  title: 'Example Tool',
  description: 'This tool does nothing but serves as an example.',
  inputSchema: {},
};

const KINDS = {
  [AgentTriggerType.ON_INTENT]: { emoji: '🎯', name: 'Intent', data: { intent: 'news_query' } },
  [AgentTriggerType.ON_REGEX]: { emoji: '*️⃣', name: 'Regex', data: { regex: '.', trigger_on_output: false } },
  [AgentTriggerType.ON_PHRASE]: { emoji: '🔤', name: 'Phrase', data: { phrase: '' } },
  [AgentTriggerType.ON_DATETIME]: { emoji: '🕒', name: 'Date/Time Detected', data: {} },
  [AgentTriggerType.ON_MCP_TOOL]: {
    emoji: '🛠️',
    name: 'MCP Tool Trigger',
    data: { tool_json: JSON.stringify(EXAMPLE_TOOL) },
  },
  [AgentTriggerType.ON_VEYRA_TOOL]: { emoji: '🧩', name: 'Veyra Tool Trigger', data: { tool_id: 'create-note' } },
  [AgentTriggerType.ON_VOICE_MODE]: { emoji: '🎤', name: 'Is Voice Mode', data: {} },
  unknown: { emoji: '❓', name: 'Unknown', data: {} },
} satisfies Record<AgentTriggerType | 'unknown', { emoji: string; name: string; data: AgentTriggerData }>;

const kindOf = (type: string) => ownValue(KINDS, type) ?? KINDS.unknown;

export const getTriggerEmoji = (type: string): string => kindOf(type).emoji;
export const getTriggerName = (type: string): string => kindOf(type).name;
/** The data of a new trigger. */
export const getTriggerDefaultData = (type: string): AgentTriggerData => ({ ...kindOf(type).data });
