import { isRecord } from '../../utils/values.ts';
import { askMcpServer, type McpServer } from './askMcpServer.ts';
import { initiateMcpSession } from './initiateMcpSession.ts';

/** In characters. Five times what the largest known servers send. */
const LONGEST_LIST = 1 << 20;

/** The server's descriptions of its tools, unchanged. */
export async function listMcpTools(server: McpServer): Promise<Record<string, unknown>[]> {
  const sessionId = await initiateMcpSession(server);
  const { ok, status, statusText, answer, body } = await askMcpServer(server, {
    id: 1,
    method: 'tools/list',
    params: {},
    sessionId,
  });
  if (!ok) throw new Error(`Error fetching tools: ${status}; ${statusText}; Response: ${body}`);
  if (!answer) {
    throw new Error(`No valid JSON response received from MCP server during tools fetch. Raw response: ${body}`);
  }
  const tools = isRecord(answer.result) ? answer.result.tools : undefined;
  if (!Array.isArray(tools)) throw new Error(`Invalid response format. Raw response: ${body}`);
  if (JSON.stringify(tools).length > LONGEST_LIST) {
    throw new Error('The server describes more tools than a model can read');
  }
  return tools.filter(isRecord);
}
