import { t } from '../../../i18n/translation.ts';
import { isRecord } from '../../utils/values.ts';
import { askMcpServer, type McpServer } from './askMcpServer.ts';
import { initiateMcpSession } from './initiateMcpSession.ts';

/** In characters. Five times what the largest known servers send. */
const MAX_LIST_LENGTH = 1 << 20;

/** The server's descriptions of its tools, unchanged. */
export async function listMcpTools(server: McpServer): Promise<Record<string, unknown>[]> {
  const sessionId = await initiateMcpSession(server);
  const { ok, status, statusText, answer, body } = await askMcpServer(server, {
    id: 1,
    method: 'tools/list',
    params: {},
    sessionId,
  });
  if (!ok) {
    const answer = { status: `${status}; ${statusText}`, body };
    throw new Error(t('Error fetching tools: {{status}}; Response: {{body}}', answer));
  }
  if (!answer) {
    throw new Error(
      t('No valid JSON response received from MCP server during tools fetch. Raw response: {{body}}', { body }),
    );
  }
  const tools = isRecord(answer.result) ? answer.result.tools : undefined;
  if (!Array.isArray(tools)) throw new Error(t('Invalid response format. Raw response: {{body}}', { body }));
  if (JSON.stringify(tools).length > MAX_LIST_LENGTH) {
    throw new Error('The server describes more tools than a model can read');
  }
  return tools.filter(isRecord);
}
