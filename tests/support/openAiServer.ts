import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';

export interface RecordedRequest {
  path: string;
  headers: IncomingMessage['headers'];
  // biome-ignore lint/suspicious/noExplicitAny: whatever the client sent
  body: any;
}

/** A response: the pieces of a reply, or another behaviour of a server. */
export interface ScriptedAnswer {
  reasoning?: string[];
  pieces?: string[];
  /** Raw texts that are sent instead of the pieces. */
  raw?: (string | Uint8Array)[];
  status?: number;
  /** An error response with this status. */
  body?: string;
  /** Delay between two pieces. */
  pauseMs?: number;
  /** The connection breaks after the last piece. */
  breaksOff?: boolean;
  /** The connection stays open after the last piece. */
  staysOpen?: boolean;
}

const event = (data: unknown) => `data: ${JSON.stringify(data)}\n\n`;
const words = (text: string) => text.match(/\S+\s*/g) ?? [];

function describe(answer: ScriptedAnswer): (string | Uint8Array)[] {
  const choice = (delta: object) => event({ object: 'chat.completion.chunk', choices: [{ index: 0, delta }] });
  return [
    ': keep-alive\n\n',
    choice({ role: 'assistant', content: '' }),
    ...(answer.reasoning ?? []).map((reasoning) => choice({ reasoning })),
    ...(answer.pieces ?? []).map((content) => choice({ content })),
    ...(answer.breaksOff ? [] : ['data: [DONE]\n\n']),
  ];
}

/** A local OpenAI-compatible server. By default it repeats the message. */
export class OpenAiServer {
  readonly requests: RecordedRequest[] = [];
  models = ['test-model'];
  /** Default delay between two pieces. */
  pauseMs = 0;
  /** Maximum length of a conversation in characters, like a context size; 0 means no limit. */
  contextSize = 0;
  private readonly script: ScriptedAnswer[] = [];
  private readonly server = createServer((request, response) => {
    this.answer(request, response).catch(() => response.destroy());
  });

  static async start(): Promise<OpenAiServer> {
    const service = new OpenAiServer();
    await new Promise<void>((done) => service.server.listen(0, '127.0.0.1', done));
    return service;
  }

  get url(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  get chatEndpoint(): string {
    return `${this.url}/v1/chat/completions`;
  }

  /** The next responses in this order. A text is sent word by word. */
  willAnswer(...answers: (string | ScriptedAnswer)[]): void {
    this.script.push(...answers.map((answer) => (typeof answer === 'string' ? { pieces: words(answer) } : answer)));
  }

  /** Forgets what the last test has left. */
  reset(): void {
    this.requests.length = 0;
    this.script.length = 0;
  }

  async close(): Promise<void> {
    this.server.closeAllConnections();
    await new Promise((done) => this.server.close(done));
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { url: path = '', headers } = request;
    if (path === '/v1/models') {
      this.requests.push({ path, headers, body: null });
      response.setHeader('content-type', 'application/json');
      response.end(JSON.stringify({ object: 'list', data: this.models.map((id) => ({ id, object: 'model' })) }));
      return;
    }
    let text = '';
    for await (const part of request.setEncoding('utf8')) text += part;
    const body = JSON.parse(text || '{}');
    this.requests.push({ path, headers, body });
    const refused = this.contextSize ? tooLong(body, this.contextSize) : undefined;
    await this.send(response, refused ?? this.script.shift() ?? { pieces: words(`You said: ${lastText(body)}`) });
  }

  private async send(response: ServerResponse, answer: ScriptedAnswer): Promise<void> {
    if (answer.status) {
      response.writeHead(answer.status).end(answer.body);
      return;
    }
    response.writeHead(200, { 'content-type': 'text/event-stream' });
    for (const part of answer.raw ?? describe(answer)) {
      response.write(part);
      // Waits at least one turn, so that each piece is sent separately.
      await sleep(answer.pauseMs ?? this.pauseMs);
    }
    if (answer.breaksOff) response.destroy();
    else if (!answer.staysOpen) response.end();
  }
}

function tooLong({ messages }: { messages: { content: string }[] }, size: number): ScriptedAnswer | undefined {
  const asked = messages.reduce((sum, { content }) => sum + content.length, 0);
  const message = `This model's maximum context length is ${size} tokens. However, your messages resulted in ${asked} tokens.`;
  const error = { message, type: 'invalid_request_error', param: 'messages', code: 'context_length_exceeded' };
  return asked > size ? { status: 400, body: JSON.stringify({ error }) } : undefined;
}

function lastText({ messages }: { messages?: { content: string | { text?: string }[] }[] }): string {
  const content = messages?.at(-1)?.content ?? '';
  return typeof content === 'string' ? content : (content[0]?.text ?? '');
}
