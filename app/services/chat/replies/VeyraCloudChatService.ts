import { CLOUD_ONLY } from '../../../config/release.ts';
import { VEYRA_API_URL } from '../../../config/services.ts';
import type { Conversation } from './CloudChatServiceBase.ts';
import { OpenAIAPIService } from './OpenAIAPIService.ts';

/** The vendor's own cloud, for signed-in users. */
export class VeyraCloudChatService extends OpenAIAPIService {
  constructor(conversation: Conversation, account: { accessToken: string; sessionId: string; modelId: string }) {
    const path = CLOUD_ONLY ? '/chat/completions-cloud-only' : '/chat/completions';
    super(conversation, { ...account, apiEndpoint: VEYRA_API_URL + path });
  }
}
