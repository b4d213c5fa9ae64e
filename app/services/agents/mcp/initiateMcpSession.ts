import { APP_VERSION } from '../../../config/release.ts';
import { t } from '../../../i18n/translation.ts';
import { askMcpServer, type McpServer } from './askMcpServer.ts';

/** Gives the session id for later requests. */
export async function initiateMcpSession(server: McpServer): Promise<string> {
  const { ok, status, statusText, headers, answer, body } = await askMcpServer(server, {
    id: 1,
    method: 'initialize',
    params: {
      protocolVersion: '2025-06-18',
      capabilities: {},
      clientInfo: { name: 'veyra', version: APP_VERSION },
    },
  });
  if (!ok) {
    const answer = { status: `${status}; ${statusText}`, body };
    throw new Error(t('Error initializing MCP session: {{status}}; Response: {{body}}', answer));
  }
  if (!answer) {
    throw new Error(
      t('No valid JSON response received from MCP server during initialization. Raw response: {{body}}', { body }),
    );
  }
  const sessionId = headers['mcp-session-id'];
  if (!sessionId) throw new Error('MCP Session ID not found in response headers.');
  return sessionId;
}
