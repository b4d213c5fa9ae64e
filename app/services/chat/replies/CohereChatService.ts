import { COHERE_API_URL } from '../../../config/services.ts';
import type { CohereAPISetting } from '../../settings/cloudAccounts.ts';
import { StreamingJsonParser } from '../StreamingJsonParser.ts';
import { keyToSend } from './apiKey.ts';
import { CloudChatServiceBase, type CloudReply, type Conversation, type ReplyRequest } from './CloudChatServiceBase.ts';
import { findError, streamCloudRequest } from './cloudRequest.ts';
import { bearerHeaders, describeError } from './OpenAIAPIService.ts';

interface ReplyObject {
  delta?: { message?: { content?: { text?: string } }; finish_reason?: string };
}

export class CohereChatService extends CloudChatServiceBase {
  constructor(
    conversation: Conversation,
    private readonly account: CohereAPISetting,
  ) {
    super(conversation);
  }

  protected async requestReply({ messages, stopped, onPiece }: ReplyRequest): Promise<CloudReply> {
    const apiKey = keyToSend(this.account.apiKey);
    const parser = new StreamingJsonParser();
    const reply: CloudReply = { text: '', ending: '' };
    await streamCloudRequest({
      url: `${COHERE_API_URL}/v2/chat`,
      headers: bearerHeaders(apiKey),
      body: { messages, model: this.account.cohereModel, stream: true },
      stopped,
      secret: apiKey,
      describeError,
      onText(text) {
        for (const object of parser.process(text) as ReplyObject[]) {
          const failed = findError(object);
          if (failed) throw new Error(failed);
          reply.ending = object.delta?.finish_reason ?? reply.ending;
          const piece = object.delta?.message?.content?.text;
          if (!piece) continue;
          reply.text += piece;
          onPiece(reply.text, piece);
        }
        return parser.isDone;
      },
    });
    return reply;
  }
}
