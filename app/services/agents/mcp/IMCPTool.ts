import type { ITool } from '../tools/ITool.ts';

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

export function convertITool2IMCPTool({ toolId, description, parameters }: ITool): IMCPTool {
  const properties = Object.entries(parameters).map(([name, text]) => [name, { type: 'string', description: text }]);
  return {
    name: toolId,
    description,
    inputSchema: { type: 'object', required: [], properties: Object.fromEntries(properties) },
  };
}
