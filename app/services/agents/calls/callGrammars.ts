import { phone } from '../../../../phone/ports/phone.ts';
import { convertITool2IMCPTool } from '../mcp/IMCPTool.ts';
import type { ITool } from '../tools/ITool.ts';
import { TOOLS } from '../tools/TOOLS.ts';

const CALL = '<tool_call>';

/** What tools can do without. Everything else a call must fill in. */
const OPTIONAL = [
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

/** What may be long. Of everything else a small model that finds no end writes no more than a line or two. */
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
const LONGEST_LINE = 200;

function schemaOfArguments(tool: ITool) {
  const { inputSchema } = convertITool2IMCPTool(tool);
  const names = Object.keys(inputSchema.properties);
  const limits = names.map((name) => [
    name,
    { type: 'string', maxLength: LONG.includes(name) ? undefined : LONGEST_LINE },
  ]);
  return {
    type: 'object',
    required: names.filter((name) => !OPTIONAL.includes(name)),
    properties: Object.fromEntries(limits),
  };
}

const grammarOf = async (schema: object, rule: string): Promise<string> =>
  (await phone.LlamaCpp.json_schema_to_grammar(JSON.stringify(schema))).replaceAll('root ::= ', `${rule} ::= `);

/** The reply is one call of this tool. */
export async function forceCall(tool: ITool): Promise<string> {
  return `root ::= toolcall
toolcall ::= "${CALL}" tooljson "</tool_call>"
nontoolcontent ::= [^<]+

tooljson ::= "{\\"name\\": \\"${tool.toolId}\\", \\"arguments\\": " argsjson "}"
${await grammarOf(schemaOfArguments(tool), 'argsjson')} \n`;
}

/** A tool of an MCP server, as the server describes it. */
export interface ServerTool {
  name: string;
  inputSchema?: object;
}

/** The reply is any text, but where it begins a call, it calls a tool that exists and gives it what it needs. */
export async function allowCalls(serverTools: ServerTool[]): Promise<string> {
  const own = TOOLS.map((tool) => ({ name: tool.toolId, inputSchema: schemaOfArguments(tool) }));
  const calls = [...own, ...serverTools].map(({ name, inputSchema = { type: 'object' } }) => ({
    type: 'object',
    required: ['name', 'arguments'],
    properties: { name: { const: name }, arguments: inputSchema },
  }));
  return [
    'root ::= said-0',
    ...Array.from(CALL, sayRule),
    `said-${CALL.length} ::= "\\n"? tooljson "\\n"? "</tool_call>" said-0`,
    await grammarOf({ anyOf: calls }, 'tooljson'),
  ].join('\n');
}

/** How a text goes on behind so many characters of a call's opening mark: only the whole mark obliges. */
function sayRule(next: string, length: number): string {
  const beginsAnew = length ? ` | "<" said-1` : '';
  const others = length ? `[^<${next}]` : '[^<]';
  return `said-${length} ::= "${next}" said-${length + 1}${beginsAnew} | ${others} said-0 | ""`;
}
