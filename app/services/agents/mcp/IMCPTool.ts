import type { ITool } from '../tools/ITool.ts';
import { typedFields } from '../tools/typedFields.ts';

/** A tool in the format of MCP, which models know. Prompts have the fields in this order. */
export interface IMCPTool {
  name: string;
  description: string;
  inputSchema: {
    type: 'object';
    required: string[];
    properties: Record<string, { type: 'string'; description: string }>;
  };
}

/** A call may lack these parameters. */
export const OPTIONAL = [
  'bearer_token',
  'body',
  'fileName',
  'headers',
  'is_recurring',
  'limit',
  'method',
  'recurring_end_date',
  'recurring_interval',
  'recurring_type',
  'reminder_time',
  'summaryThreshold',
];

/** For these the tools have values of their own, but a model that is forced to write a call can as well name the alarm. */
const DISPENSABLE = [...OPTIONAL, 'event_details', 'name', 'note_name', 'subject'];

/** Without what the user has typed for the call. */
export function convertITool2IMCPTool(tool: ITool): IMCPTool {
  const { toolId, description, parameters } = tool;
  const typed = typedFields(tool);
  const described = Object.entries(parameters).filter(([name]) => !(name in typed));
  const properties = described.map(([name, text]) => [name, { type: 'string', description: text }]);
  return {
    name: toolId,
    description,
    inputSchema: {
      type: 'object',
      required: described.map(([name]) => name).filter((name) => !DISPENSABLE.includes(name)),
      properties: Object.fromEntries(properties),
    },
  };
}
