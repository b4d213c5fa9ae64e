/*
 * Runs a server of the Model Context Protocol on a local port, with sessions that a test can end
 * at will. A request passes the token check, is read and recorded, and goes to the transport of
 * its session. Without a session id it gets a new transport with a tool server of its own. After
 * the sessions are forgotten, old ids are answered with 404, so a client has to start again.
 */
import { randomUUID } from 'node:crypto';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import { z } from 'zod';

interface Options {
  /** Sends plain JSON instead of event streams. */
  plain?: boolean;
  /** Requests without this token are rejected. */
  token?: string;
}

export interface RunningMcpServer {
  url: string;
  /** In the order of the requests. */
  methods: string[];
  /** Ends all sessions, like a restart. */
  forgetSessions(): void;
  close(): void;
}

/** A server made with the official SDK of the protocol, with the tools "add" and "greet". */
export async function startMcpServer({ plain, token }: Options = {}): Promise<RunningMcpServer> {
  const sessions = new Map<string, StreamableHTTPServerTransport>();
  const methods: string[] = [];

  const newSession = async () => {
    const transport = new StreamableHTTPServerTransport({
      sessionIdGenerator: randomUUID,
      enableJsonResponse: plain,
      // The id exists only once the client has initialized the session, so the transport can't be
      // stored earlier.
      onsessioninitialized: (id) => void sessions.set(id, transport),
    });
    // The tools must be connected before the transport handles its first request, or nothing would
    // answer it.
    await toolServer().connect(transport as Parameters<McpServer['connect']>[0]);
    return transport;
  };

  const server = createServer(async (request, response) => {
    // Without a token in the options, this check lets all requests through. Rejected requests
    // don't appear in the methods.
    if (token && request.headers.authorization !== `Bearer ${token}`) {
      response.writeHead(401).end(`"${request.headers.authorization}" may not come in`);
      return;
    }
    const message = await readJson(request);
    methods.push(message.method);
    const sessionId = String(request.headers['mcp-session-id'] ?? '');
    const transport = sessionId ? sessions.get(sessionId) : await newSession();
    // Reading the body has used up the request's stream, so the parsed message must be handed over
    // too.
    if (transport) await transport.handleRequest(request, response, message);
    else response.writeHead(404).end('Session not found');
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/mcp`,
    methods,
    forgetSessions: () => sessions.clear(),
    close() {
      // Event streams can stay open for long and would keep the server from closing.
      server.closeAllConnections();
      server.close();
    },
  };
}

function toolServer(): McpServer {
  // The SDK lets a server send log messages only if it declares logging, and "add" sends one
  // before its result.
  const server = new McpServer({ name: 'sums', version: '1.0.0' }, { capabilities: { logging: {} } });
  server.registerTool(
    'add',
    { description: 'Adds two numbers.', inputSchema: { a: z.number().describe('The first'), b: z.number() } },
    async ({ a, b }, { sendNotification }) => {
      await sendNotification({ method: 'notifications/message', params: { level: 'info', data: 'adding' } });
      return { content: [{ type: 'text', text: String(a + b) }] };
    },
  );
  // The picture between the two texts makes a client deal with mixed content.
  server.registerTool('greet', { description: 'Says hello.' }, () => ({
    content: [
      { type: 'text', text: 'Hello' },
      { type: 'image', data: 'AAAA', mimeType: 'image/png' },
      { type: 'text', text: 'there' },
    ],
  }));
  return server;
}

async function readJson(request: IncomingMessage) {
  const pieces: Buffer[] = [];
  for await (const piece of request) pieces.push(piece);
  // The pieces are joined before decoding, because a character of several bytes can be split
  // between two of them.
  return JSON.parse(Buffer.concat(pieces).toString());
}
