import { COHERE_API_URL } from '../../../config/services.ts';
import type { CohereAPISetting } from '../../settings/cloudAccounts.ts';
import type { MessageListener } from '../ChatService.ts';
import { StreamingJsonParser } from '../StreamingJsonParser.ts';
import { CloudChatServiceBase, type Conversation } from './CloudChatServiceBase.ts';
import type { CloudMessage } from './cloudMessages.ts';
import { reportedFailure, streamCloudRequest } from './cloudRequest.ts';
import { bearerHeaders, describeRefusal } from './OpenAIAPIService.ts';

interface ReplyObject {
  delta?: { message?: { content?: { text?: string } } };
}

export class CohereChatService extends CloudChatServiceBase {
  constructor(
    conversation: Conversation,
    private readonly account: CohereAPISetting,
  ) {
    super(conversation);
  }

  protected async requestReply(
    messages: CloudMessage[],
    stopped: AbortSignal,
    onPiece: MessageListener,
  ): Promise<string> {
    const { apiKey, cohereModel } = this.account;
    const parser = new StreamingJsonParser();
    let reply = '';
    await streamCloudRequest({
      url: `${COHERE_API_URL}/v2/chat`,
      headers: bearerHeaders(apiKey),
      body: { messages, model: cohereModel, stream: true },
      stopped,
      secret: apiKey,
      describeRefusal,
      onText(text) {
        for (const object of parser.process(text) as ReplyObject[]) {
          const failed = reportedFailure(object);
          if (failed) throw new Error(failed);
          const piece = object.delta?.message?.content?.text;
          if (!piece) continue;
          reply += piece;
          onPiece(reply, piece);
        }
      },
    });
    return reply;
  }
}
