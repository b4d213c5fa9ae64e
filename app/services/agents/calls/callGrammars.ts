import { phone } from '../../../../phone/ports/phone.ts';
import { convertITool2IMCPTool, OPTIONAL } from '../mcp/IMCPTool.ts';
import type { ITool } from '../tools/ITool.ts';
import { TOOLS } from '../tools/TOOLS.ts';

const CALL = '<tool_call>';

/** Parameters without a length limit. The limit stops small models that repeat themselves without end. */
const LONG = [
  'body',
  'code',
  'context',
  'event_details',
  'grammar',
  'headers',
  'html',
  'input',
  'memory',
  'message',
  'note_content',
  'rss_xml',
  'text',
  'tool_json',
];
const MAX_LINE_LENGTH = 200;

function schemaOfArguments(tool: ITool) {
  const { inputSchema } = convertITool2IMCPTool(tool);
  const names = Object.keys(inputSchema.properties);
  const limits = names.map((name) => [
    name,
    { type: 'string', maxLength: LONG.includes(name) ? undefined : MAX_LINE_LENGTH },
  ]);
  return {
    type: 'object',
    required: names.filter((name) => !OPTIONAL.includes(name)),
    properties: Object.fromEntries(limits),
  };
}

const grammarOf = async (schema: object, rule: string): Promise<string> =>
  (await phone.LlamaCpp.json_schema_to_grammar(JSON.stringify(schema))).replaceAll('root ::= ', `${rule} ::= `);

/** A grammar for replies that consist of one call of this tool. */
export async function forceCall(tool: ITool): Promise<string> {
  return `root ::= toolcall
toolcall ::= "${CALL}" tooljson "</tool_call>"
nontoolcontent ::= [^<]+

tooljson ::= "{\\"name\\": \\"${tool.toolId}\\", \\"arguments\\": " argsjson "}"
${await grammarOf(schemaOfArguments(tool), 'argsjson')} \n`;
}

/** An MCP server's description of a tool. */
export interface ServerTool {
  name: string;
  inputSchema?: object;
}

/** A grammar for replies that may contain calls, but only valid ones of existing tools. */
export async function allowCalls(serverTools: ServerTool[]): Promise<string> {
  const own = TOOLS.map((tool) => ({ name: tool.toolId, inputSchema: schemaOfArguments(tool) }));
  const calls = [...own, ...serverTools].map(({ name, inputSchema = { type: 'object' } }) => ({
    type: 'object',
    required: ['name', 'arguments'],
    properties: { name: { const: name }, arguments: inputSchema },
  }));
  return [
    'root ::= said-0',
    ...Array.from(CALL, textRule),
    `said-${CALL.length} ::= "\\n"? tooljson "\\n"? "</tool_call>" said-0`,
    await grammarOf({ anyOf: calls }, 'tooljson'),
  ].join('\n');
}

/** The rule after `length` characters of "<tool_call>". Only the whole mark must be followed by a call. */
function textRule(next: string, length: number): string {
  const beginsAnew = length ? ` | "<" said-1` : '';
  const others = length ? `[^<${next}]` : '[^<]';
  return `said-${length} ::= "${next}" said-${length + 1}${beginsAnew} | ${others} said-0 | ""`;
}
