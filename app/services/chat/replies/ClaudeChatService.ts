/*
 * Sends a conversation to the Claude API and gathers the reply from its event stream. The system
 * prompt leaves the list of messages and goes into a field of its own, and images become base64
 * blocks. Each chunk of the answer runs through one parser, which holds back an unfinished event
 * until the rest arrives, so a parser must serve a single request. The base class does the rest:
 * it shortens long conversations, repeats refused requests and stores the reply.
 */
import { t } from '../../../i18n/translation.ts';
import type { ClaudeAPISetting } from '../../settings/cloudAccounts.ts';
import { keyToSend } from './apiKey.ts';
import { CloudChatServiceBase, type CloudReply, type Conversation, type ReplyRequest } from './CloudChatServiceBase.ts';
import { type CloudMessage, textOf } from './cloudMessages.ts';
import { type ErrorResponse, findError, streamCloudRequest } from './cloudRequest.ts';

const MAX_TOKENS = 8192;

function describeError({ status, statusText, body }: ErrorResponse): string {
  // The server's answer stays in the message, because the base class searches failure messages for
  // known refusals and for a conversation that is too long.
  const pieces = { answer: `${status} ${statusText} ${body}` };
  if (status === 404) return t('Error: either the API endpoint or the model is not found. ({{answer}})', pieces);
  if (status === 429) return t('Error: You do not have enough credits to use the Claude API. ({{answer}})', pieces);
  if (status === 401 || status === 403) {
    return t('Error, please configure Claude API key correctly. ({{answer}})', pieces);
  }
  return `${t('Error:')} ${status} ${findError(parseData(body)) ?? (body || statusText)}`;
}

function imageBlock(url: string) {
  // The "s" flag lets the data contain line breaks. A type such as "image/svg+xml" doesn't match,
  // and the image is refused.
  const [, mediaType, data] = /^data:(image\/\w+);base64,(.*)$/s.exec(url) ?? [];
  if (!mediaType) throw new Error(`Unsupported image URL format: ${url.slice(0, 50)}`);
  // "image/JPG" becomes "image/jpeg", the name that the API knows.
  const media_type = mediaType.toLowerCase().replace('image/jpg', 'image/jpeg');
  return { type: 'image', source: { type: 'base64', media_type, data } };
}

export function getToClaudeMessages(messages: CloudMessage[]) {
  return messages
    .filter(({ role }) => role !== 'system')
    .map(({ role, content }) => {
      if (typeof content === 'string') return { role, content };
      return { role, content: content.map((part) => (part.type === 'text' ? part : imageBlock(part.image_url.url))) };
    });
}

/** Reads [event line, data] pairs from an event stream. Other blocks are ignored. */
class EventParser {
  private open = '';

  process(text: string): [event: string, data: string][] {
    // "event: a\ndata: 1\n\neve" gives the pair "event: a" and "1", and "eve" waits for the next
    // chunk. Without the carriage returns, blank lines of both styles split alike, even when a
    // chunk ends between "\r" and "\n".
    const blocks = (this.open + text.replaceAll('\r', '')).split('\n\n');
    this.open = blocks.pop() ?? '';
    return blocks
      .map((block) => block.split('\n').filter(Boolean))
      .filter((lines) => lines.length === 2)
      .map(([event = '', data = '']) => [event, data.replace(/^data: ?/, '').trim()]);
  }
}

/**
 * Unreadable data gives an empty object, so a broken event adds no text and the stream goes on.
 */
function parseData(data: string): { delta?: { text?: string; stop_reason?: string } } {
  try {
    return data ? JSON.parse(data) : {};
  } catch (error) {
    console.warn(`failed to parse JSON from line : ${data}; Error: ${(error as Error).message}`);
    return {};
  }
}

export class ClaudeChatService extends CloudChatServiceBase {
  constructor(
    conversation: Conversation,
    private readonly claudeSettings: ClaudeAPISetting,
  ) {
    super(conversation);
  }

  protected async requestReply({ messages, stopped, onPiece }: ReplyRequest): Promise<CloudReply> {
    const { apiEndpoint, claudeModel } = this.claudeSettings;
    const apiKey = keyToSend(this.claudeSettings.apiKey);
    const events = new EventParser();
    const reply: CloudReply = { text: '', ending: '' };
    await streamCloudRequest({
      url: apiEndpoint,
      headers: {
        ...(apiKey && { 'X-Api-Key': apiKey }),
        'Content-Type': 'application/json',
        'anthropic-version': '2023-06-01',
      },
      body: {
        messages: getToClaudeMessages(messages),
        // Claude refuses an empty name; other servers have a default model.
        model: claudeModel || undefined,
        system: messages.filter(({ role }) => role === 'system').map(textOf)[0],
        max_tokens: MAX_TOKENS,
        stream: true,
      },
      stopped,
      secret: apiKey,
      describeError,
      onText(text) {
        for (const [event, data] of events.process(text)) {
          // Returns at once: blocks after the stop event are not looked at.
          if (event === 'event: message_stop') return true;
          if (event === 'event: error') throw new Error(findError(parseData(data)) ?? data);
          // The base class needs this reason to explain a reply without words, such as
          // "max_tokens".
          if (event === 'event: message_delta') reply.ending = parseData(data).delta?.stop_reason ?? '';
          const piece = event === 'event: content_block_delta' && parseData(data).delta?.text;
          // Deltas without `text` add nothing to the reply.
          if (!piece) continue;
          // Comes before the call, since the listener gets the whole reply so far together with
          // the new piece.
          reply.text += piece;
          onPiece(reply.text, piece);
        }
      },
      end: '\n\n',
    });
    return reply;
  }
}
