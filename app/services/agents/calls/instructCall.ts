import { convertITool2IMCPTool } from '../mcp/IMCPTool.ts';
import type { ITool } from '../tools/ITool.ts';
import { joinWithinRoom } from './joinWithinRoom.ts';

const CALL_FORM = `<tool_call>
{"name": <function-name>, "arguments": <args-json-object>}
</tool_call>`;

/** Tells the model to write a tool's call, after the results of earlier tools. */
export function instructCall(tool: ITool, found: string, room?: number): string {
  const text = `{{char}} should call the tool "${tool.name}" (id: ${tool.toolId}). This tool will ${tool.description}.

You are provided with function signatures within <tools></tools> XML tags:
<tools>
${JSON.stringify(convertITool2IMCPTool(tool))}
</tools>

Output a json object with function name and arguments within <tool_call></tool_call> XML tags:
${CALL_FORM}`;
  return joinWithinRoom(found, text, room);
}

/** Tells the model which tools it may call at any time. */
export function offerTools(signatures: string[]): string {
  return `# Tools

You may call one or more functions to assist with the user query.

You are provided with function signatures within <tools></tools> XML tags:
<tools>
${signatures.join('\n')}
</tools>

For each function call, return a json object with function name and arguments within <tool_call></tool_call> XML tags:
${CALL_FORM}`;
}
