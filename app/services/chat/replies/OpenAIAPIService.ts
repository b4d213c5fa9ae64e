import { phone } from '../../../../phone/ports/phone.ts';
import { VEYRA_WEBSITE_URL } from '../../../config/services.ts';
import type { MessageListener } from '../ChatService.ts';
import { StreamingJsonParser } from '../StreamingJsonParser.ts';
import { CloudChatServiceBase, type Conversation } from './CloudChatServiceBase.ts';
import type { CloudMessage } from './cloudMessages.ts';
import { type RefusedRequest, reportedFailure, streamCloudRequest } from './cloudRequest.ts';

export interface OpenAIEndpoint {
  accessToken: string;
  modelId: string;
  apiEndpoint: string;
  /** A JSON object whose fields go into every request. */
  extraJson?: string | null;
  /** Sent along when set. */
  sessionId?: string;
}

interface ReplyText {
  content?: unknown;
  reasoning?: unknown;
  /** What some servers call it. */
  reasoning_content?: unknown;
}

interface ReplyObject {
  choices?: { message?: ReplyText; delta?: ReplyText; error?: unknown }[];
}

function firstText(...values: unknown[]): string {
  return values.find((value): value is string => typeof value === 'string' && value !== '') ?? '';
}

export function bearerHeaders(accessToken: string): Record<string, string> {
  return {
    Authorization: `Bearer ${accessToken}`,
    'Content-Type': 'application/json',
    ...(VEYRA_WEBSITE_URL ? { 'HTTP-Referer': VEYRA_WEBSITE_URL } : {}),
    'X-Title': 'Veyra',
  };
}

export function describeRefusal({ status, statusText, body }: RefusedRequest): string {
  return status === 404
    ? `Error: either the API endpoint or the model is not found. (${status} ${statusText})`
    : `${status} ${body}`;
}

/** Puts reasoning, which arrives in a field of its own, between think tags in front of the answer. */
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

/** Chat completions as most services and local servers offer them. */
export class OpenAIAPIService extends CloudChatServiceBase {
  constructor(
    conversation: Conversation,
    private readonly endpoint: OpenAIEndpoint,
  ) {
    super(conversation);
  }

  protected requestReply(messages: CloudMessage[], stopped: AbortSignal, onPiece: MessageListener): Promise<string> {
    return this.openAIApiCall(messages, stopped, onPiece);
  }

  private async openAIApiCall(
    messages: CloudMessage[],
    stopped: AbortSignal,
    onPiece: MessageListener,
  ): Promise<string> {
    const { accessToken, apiEndpoint, modelId, sessionId } = this.endpoint;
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
      describeRefusal,
      onText(text) {
        for (const object of parser.process(text) as ReplyObject[]) {
          const choice = object.choices?.[0];
          const failed = reportedFailure(object) ?? reportedFailure(choice);
          if (failed) throw new Error(failed);
          const { message, delta } = choice ?? {};
          const piece = reply.add(
            firstText(message?.content, delta?.content),
            firstText(message?.reasoning, message?.reasoning_content, delta?.reasoning, delta?.reasoning_content),
          );
          if (piece) onPiece(reply.text, piece);
        }
      },
    });
    return reply.text;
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
    const message = `The extra JSON fields you entered is not valid. Your input: ${extraJson}`;
    phone.alerts.show('OpenAI Extra JSON Error', message).catch(console.warn);
    return {};
  }
}
