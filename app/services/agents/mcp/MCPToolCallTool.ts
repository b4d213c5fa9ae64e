import type { ToolResult } from '../../chat/context/contextSources.ts';
import { isRecord } from '../../utils/values.ts';
import type { ToolProgressCallback } from '../tools/ITool.ts';
import { reachOutside } from '../tools/reachOutside.ts';
import { Tool, type ToolStep } from '../tools/Tool.ts';
import { textOf } from '../tools/textOf.ts';
import { askMcpServer, type McpReply, type McpServer } from './askMcpServer.ts';
import { initiateMcpSession } from './initiateMcpSession.ts';
import { isOwnServer } from './ownServers.ts';
import { readToken } from './tokens.ts';

const NEEDED = "the 'url' and 'tool_json' parameters";
const SESSION_IS_GONE = 404;

/** Runs one tool of an MCP server, as a model has written its call. */
export class MCPToolCallTool extends Tool {
  protected readonly failsAs = 'MCPToolCallTool';
  /** Lasts as long as the chat, unless the server ends it. */
  private mcpSessionId: string | undefined;

  protected async run({ parameters, context, progress }: ToolStep): Promise<ToolResult> {
    const url = this.needed(parameters.url, NEEDED);
    const json = this.needed(parameters.tool_json, NEEDED);
    const token = await readToken(textOf(parameters.bearer_token));
    const call: unknown = JSON.parse(json);
    const ask = (way: Pick<McpServer, 'publicOnly' | 'signal'>) => this.call({ url, token, ...way }, call, progress);
    const reply = await reachOutside(url, context, ask, await isOwnServer(url));
    const output = readOutput(reply);
    progress('Obtained response from MCP Server.');
    return { output };
  }

  private async call(server: McpServer, params: unknown, progress: ToolProgressCallback): Promise<McpReply> {
    const wasOpen = this.mcpSessionId !== undefined;
    if (!wasOpen) await this.open(server, progress);
    const reply = await this.ask(server, params, progress);
    if (!wasOpen || reply.status !== SESSION_IS_GONE) return reply;
    await this.open(server, progress);
    return this.ask(server, params, progress);
  }

  private async open(server: McpServer, progress: ToolProgressCallback): Promise<void> {
    progress('Obtaining MCP session ID...');
    this.mcpSessionId = await initiateMcpSession(server);
  }

  private ask(server: McpServer, params: unknown, progress: ToolProgressCallback): Promise<McpReply> {
    progress(`Making request to MCP Server: ${server.url}...`);
    const id = crypto.randomUUID();
    return askMcpServer(server, { id, method: 'tools/call', params, sessionId: this.mcpSessionId });
  }
}

function readOutput({ ok, status, answer, body }: McpReply): string {
  if (!ok) throw new Error(`Failed to query MCP Server. Status: ${status}; ${body}`);
  if (!answer) throw new Error(`No valid JSON response received from MCP server. Raw response: ${body}`);
  const content = isRecord(answer.result) ? answer.result.content : undefined;
  if (!Array.isArray(content)) throw new Error(`Failed to query MCP Server. Raw response: ${body}`);
  return content.map((item) => (isRecord(item) ? textOf(item.text) : '')).join('\n');
}
