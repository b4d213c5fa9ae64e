import { VEYRA_WEBSITE_URL } from '../../../config/services.ts';
import { t } from '../../../i18n/translation.ts';
import { Refusal } from '../../cloud/withAccount.ts';
import { tell } from '../../utils/alerts.ts';
import { StreamingJsonParser } from '../StreamingJsonParser.ts';
import { keyToSend } from './apiKey.ts';
import { CloudChatServiceBase, type CloudReply, type Conversation, type ReplyRequest } from './CloudChatServiceBase.ts';
import { type ErrorResponse, errorMessageIn, findError, streamCloudRequest } from './cloudRequest.ts';

export interface OpenAIEndpoint {
  accessToken?: string;
  modelId: string;
  apiEndpoint: string;
  /** A JSON object whose fields go into every request. */
  extraJson?: string | null;
  /** Sent along when set. */
  sessionId?: string;
}

interface ReplyText {
  /** A text, or a list of its parts. */
  content?: unknown;
  reasoning?: unknown;
  /** What some servers call it. */
  reasoning_content?: unknown;
  /** Set instead of `content` when the model refuses. */
  refusal?: unknown;
}

interface ReplyChoice {
  message?: ReplyText;
  /** The new part. Some servers also send the whole message so far. */
  delta?: ReplyText;
  finish_reason?: unknown;
}

interface ReplyObject {
  /** Some servers send their reason in place of a reply. */
  message?: unknown;
  statusCode?: number;
  choices?: ReplyChoice[];
}

interface ContentPart {
  type?: string;
  text?: unknown;
  thinking?: unknown;
}

function firstText(...values: unknown[]): string {
  return values.find((value): value is string => typeof value === 'string' && value !== '') ?? '';
}

const joined = (parts: ContentPart[]): string =>
  parts.map(({ text, thinking }) => (Array.isArray(thinking) ? joined(thinking) : firstText(text, thinking))).join('');

/** The text and the reasoning in a part of an answer. */
function readChoice({ delta, message }: ReplyChoice): { content: string; reasoning: string } {
  const reply = delta ?? message ?? {};
  const reasoning = firstText(reply.reasoning, reply.reasoning_content);
  if (!Array.isArray(reply.content)) return { content: firstText(reply.content), reasoning };
  const parts: ContentPart[] = reply.content;
  return {
    content: joined(parts.filter(({ type }) => type !== 'thinking')),
    reasoning: reasoning + joined(parts.filter(({ type }) => type === 'thinking')),
  };
}

/** Without a key, the name and password of an address such as "http://name:password@server" count. */
export function bearerHeaders(accessToken: string): Record<string, string> {
  return {
    ...(accessToken && { Authorization: `Bearer ${accessToken}` }),
    'Content-Type': 'application/json',
    ...(VEYRA_WEBSITE_URL ? { 'HTTP-Referer': VEYRA_WEBSITE_URL } : {}),
    'X-Title': 'Veyra',
  };
}

export function describeError({ status, statusText, body }: ErrorResponse): string {
  const reason = errorMessageIn(body);
  if (status !== 404) return `${status} ${reason || statusText}`;
  const answer = [`${status} ${statusText}`, reason].filter(Boolean).join(': ');
  return t('Error: either the API endpoint or the model is not found. ({{answer}})', { answer });
}

/** Puts the reasoning, which servers send in a field of its own, before the answer, between think tags. */
export class ReplyWithReasoning {
  text = '';
  private thinking = false;

  add(content: string, reasoning: string): string {
    let piece = '';
    if ((reasoning || this.thinking) && !this.text.includes('</think>')) {
      if (reasoning && !this.thinking) piece = '<think>';
      this.thinking = true;
      piece += reasoning;
      if (content) piece += '</think>';
    }
    piece += content;
    this.text += piece;
    return piece;
  }
}

/** The chat completions API that most services and local servers offer. */
export class OpenAIAPIService extends CloudChatServiceBase {
  constructor(
    conversation: Conversation,
    private readonly endpoint: OpenAIEndpoint,
  ) {
    super(conversation);
  }

  protected readonly pageError: string | undefined;

  protected describeError(answer: ErrorResponse): string {
    return describeError(answer);
  }

  protected requestReply(request: ReplyRequest): Promise<CloudReply> {
    return this.requestAs(keyToSend(this.endpoint.accessToken ?? ''), request);
  }

  protected async requestAs(accessToken: string, { messages, stopped, onPiece }: ReplyRequest): Promise<CloudReply> {
    const { apiEndpoint, modelId, sessionId } = this.endpoint;
    let refusal = '';
    let ending = '';
    const reply = new ReplyWithReasoning();
    const parser = new StreamingJsonParser();
    await streamCloudRequest({
      url: apiEndpoint,
      headers: bearerHeaders(accessToken),
      body: {
        messages,
        model: modelId,
        stream: true,
        ...this.extraFields(),
        ...(sessionId ? { SessionId: sessionId } : {}),
      },
      stopped,
      secret: accessToken,
      describeError: this.describeError,
      pageError: this.pageError,
      onText(text) {
        for (const object of parser.process(text) as ReplyObject[]) {
          const choice = object.choices?.[0];
          const failed = findError(object) ?? findError(choice);
          // A refusal before the first word can be answered with another request.
          if (failed) throw reply.text ? new Error(failed) : new Refusal(object.statusCode ?? 0, failed);
          refusal ||= firstText(object.message);
          if (!choice) continue;
          refusal += firstText((choice.delta ?? choice.message)?.refusal);
          ending = firstText(choice.finish_reason, ending);
          const { content, reasoning } = readChoice(choice);
          const piece = reply.add(content, reasoning);
          if (piece) onPiece(reply.text, piece);
        }
        return parser.isDone;
      },
    });
    return { text: reply.text, ending: refusal || ending, isComplete: parser.isDone || ending !== '' };
  }

  private extraFields(): Record<string, unknown> {
    const { extraJson } = this.endpoint;
    if (!extraJson?.trim()) return {};
    try {
      const fields: unknown = JSON.parse(extraJson);
      if (fields && typeof fields === 'object' && !Array.isArray(fields)) return fields as Record<string, unknown>;
    } catch {
      // Reported below, like other JSON that is no object.
    }
    this.endpoint.extraJson = null;
    const message = 'The extra JSON fields you entered is not valid. Your input: {{input}}';
    tell('OpenAI Extra JSON Error', message, { input: extraJson });
    return {};
  }
}
