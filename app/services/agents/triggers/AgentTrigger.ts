import { ownValue } from '../../utils/values.ts';
import type { Intent } from '../intents/INTENT.ts';

/** In the order of the editor. */
export enum AgentTriggerType {
  ON_INTENT = 'on_intent',
  ON_REGEX = 'on_regex',
  ON_PHRASE = 'on_phrase',
  ON_DATETIME = 'on_datetime',
  ON_MCP_TOOL = 'on_mcp_tool',
  ON_VEYRA_TOOL = 'on_veyra_tool',
  ON_VOICE_MODE = 'on_voice_mode',
}

/** Each type of trigger uses only its own fields. */
export interface AgentTriggerData {
  intent?: Intent;
  /** "/pattern/flags", or a pattern alone. */
  regex?: string;
  /** Checks the model's replies instead of the user's messages. */
  trigger_on_output?: boolean;
  phrase?: string;
  /** The MCP server's description of the tool, as JSON. */
  tool_json?: string;
  tool_id?: string;
}

/** An agent is triggered if all "AND", no "NOT" and at least one "OR" (if it has any) are met. False only adds its matches. */
export type Exclusivity = 'OR' | 'AND' | 'NOT' | false;

export interface AgentTrigger {
  /** Files may have types that this version doesn't know. */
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
  [AgentTriggerType.ON_INTENT]: { icon: 'ph:target', name: 'Intent', data: { intent: 'news_query' } },
  [AgentTriggerType.ON_REGEX]: { icon: 'ph:asterisk', name: 'Regex', data: { regex: '.', trigger_on_output: false } },
  [AgentTriggerType.ON_PHRASE]: { icon: 'ph:text-aa', name: 'Phrase', data: { phrase: '' } },
  [AgentTriggerType.ON_DATETIME]: { icon: 'ph:clock', name: 'Date/Time Detected', data: {} },
  [AgentTriggerType.ON_MCP_TOOL]: {
    icon: 'ph:wrench',
    name: 'MCP Tool Trigger',
    data: { tool_json: JSON.stringify(EXAMPLE_TOOL) },
  },
  [AgentTriggerType.ON_VEYRA_TOOL]: {
    icon: 'ph:puzzle-piece',
    name: 'Veyra Tool Trigger',
    data: { tool_id: 'create-note' },
  },
  [AgentTriggerType.ON_VOICE_MODE]: { icon: 'ph:microphone', name: 'Is Voice Mode', data: {} },
  unknown: { icon: 'ph:question', name: 'Unknown', data: {} },
} satisfies Record<AgentTriggerType | 'unknown', { icon: `ph:${string}`; name: string; data: AgentTriggerData }>;

const kindOf = (type: string) => ownValue(KINDS, type) ?? KINDS.unknown;

export const getTriggerIcon = (type: string) => kindOf(type).icon;
export const getTriggerName = (type: string): string => kindOf(type).name;
/** The data of a new trigger. */
export const getTriggerDefaultData = (type: string): AgentTriggerData => ({ ...kindOf(type).data });
