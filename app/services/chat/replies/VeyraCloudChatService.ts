import { CLOUD_ONLY } from '../../../config/release.ts';
import { VEYRA_API_URL } from '../../../config/services.ts';
import { CLOUD_SENT_PAGE } from '../../cloud/askCloud.ts';
import { withAccount } from '../../cloud/withAccount.ts';
import type { CloudReply, Conversation, ReplyRequest } from './CloudChatServiceBase.ts';
import { type ErrorResponse, errorMessageIn } from './cloudRequest.ts';
import { OpenAIAPIService } from './OpenAIAPIService.ts';

/** The vendor's own cloud, for signed-in users. */
export class VeyraCloudChatService extends OpenAIAPIService {
  protected override readonly pageError = CLOUD_SENT_PAGE;

  constructor(conversation: Conversation, chat: { sessionId: string; modelId: string }) {
    const path = CLOUD_ONLY ? '/chat/completions-cloud-only' : '/chat/completions';
    super(conversation, { ...chat, apiEndpoint: VEYRA_API_URL + path });
  }

  protected override async requestReply(request: ReplyRequest): Promise<CloudReply> {
    const reply = await withAccount((accessToken) => this.requestAs(accessToken, request));
    const isOver = reply.isComplete || reply.ending || request.stopped.aborted;
    if (!isOver) throw new Error('Veyra Cloud has not sent the whole reply.');
    return reply;
  }

  protected override describeError({ status, statusText, body }: ErrorResponse): string {
    return errorMessageIn(body) || `${status} ${statusText}`;
  }
}
