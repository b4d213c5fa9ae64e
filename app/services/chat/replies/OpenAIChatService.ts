import type { OpenAIAPISetting } from '../../settings/cloudAccounts.ts';
import type { Conversation } from './CloudChatServiceBase.ts';
import { OpenAIAPIService } from './OpenAIAPIService.ts';

export class OpenAIChatService extends OpenAIAPIService {
  constructor(conversation: Conversation, { apiKey, openAIModel, apiEndpoint, extraJson }: OpenAIAPISetting) {
    super(conversation, { accessToken: apiKey, modelId: openAIModel, apiEndpoint, extraJson });
  }
}
