/*
 * Turns the settings of a chat into the engine that answers it. For a cloud service, the system
 * prompt, the history and the greeting are first made into a conversation, which the service's
 * constructor gets along with its address, key or model. For a model on this device, only the
 * prompt format and the settings are handed over, and the ending of the file picks the engine.
 */
import { VEYRA_API_URL } from '../../../config/services.ts';
import type { Character } from '../../../models/characters/Character.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import { DEFAULT_PERSONA, type InferenceSettings } from '../../../models/User.ts';
import { requireAccount } from '../../cloud/withAccount.ts';
import type { ChatHistoryTurn, ChatService } from '../ChatService.ts';
import { getsPicturesInWords } from '../describeImage.ts';
import { fillPlaceholders } from '../prompts/placeholders.ts';
import { formatPromptSettings } from '../prompts/promptSettings.ts';
import { buildCloudSystemPrompt } from '../prompts/promptTexts.ts';
import { ClaudeChatService } from './ClaudeChatService.ts';
import type { Conversation } from './CloudChatServiceBase.ts';
import { CohereChatService } from './CohereChatService.ts';
import { openConversation } from './cloudMessages.ts';
import type { NativeChatService } from './NativeChatService.ts';
import { OpenAIChatService } from './OpenAIChatService.ts';
import { VeyraChatService } from './VeyraChatService.ts';
import { VeyraCloudChatService } from './VeyraCloudChatService.ts';
import { VeyraExecutorchChatService } from './VeyraExecutorchChatService.ts';
import { VeyraLiteRTLMChatService } from './VeyraLiteRTLMChatService.ts';

export interface ChatServiceRequest {
  sessionId: string;
  /** With placeholders. */
  systemPrompt: string;
  inferenceSettings: InferenceSettings;
  /** Oldest first. */
  history: ChatHistoryTurn[];
  /**
   * Its name and type fill the prompt format, and its card gives the greeting when the request has
   * none.
   */
  character: Character;
  /** By default the first message of the character's card. */
  greeting?: string | null;
  /** Called once the engine is ready, and after every reply. */
  onReady: () => void;
}

/** The prompt format with its placeholders filled. */
export function formatOf({ promptSettings, persona }: InferenceSettings, { charCard, type }: Character) {
  return formatPromptSettings(promptSettings, persona ?? DEFAULT_PERSONA, charCard.data.name, type);
}

/** The engine for a model file on this device, by the file's ending. */
export function createNativeChatService(settings: InferenceSettings, format: PromptSettings): NativeChatService {
  // Lower case is only for comparing, so "Model.PTE" is recognised too. The settings keep the path
  // as it was written.
  const path = settings.modelPath.toLowerCase();
  if (path.endsWith('.pte')) return new VeyraExecutorchChatService(format);
  if (path.endsWith('.litertlm')) return new VeyraLiteRTLMChatService(format);
  // Every other ending lands here without an error. This is also the only one of the three engines
  // that gets the settings.
  return new VeyraChatService(format, settings);
}

/**
 * Shared by all cloud cases. `onReady` is only passed on here, not called.
 */
async function openCloudConversation(request: ChatServiceRequest): Promise<Conversation> {
  const { systemPrompt, inferenceSettings: settings, history, character, greeting, onReady } = request;
  // For Cohere the second check is skipped and pictures are always left out. The turns are copied
  // for this, so the caller's history keeps its image paths.
  const seesPictures = settings.type !== 'cohere' && !(await getsPicturesInWords(settings));
  // Null and undefined both lead to the card's first message, but an empty greeting stays empty.
  const messages = await openConversation(
    buildCloudSystemPrompt(systemPrompt, settings, character),
    seesPictures ? history : history.map((turn) => ({ ...turn, imgPath: null })),
    fillPlaceholders(greeting ?? character.charCard.data.first_mes ?? '', settings, character),
  );
  return { messages, onReady, savedEngine: settings.attachedCharId ? settings.title : null };
}

/** Creates the engine for these settings. On this device, only `infer` works before `startREPL`. */
export async function getChatService(request: ChatServiceRequest): Promise<ChatService> {
  const { inferenceSettings: settings, sessionId } = request;
  const apiKey = settings.apiKey ?? '';
  const model = settings.apiModel ?? '';
  switch (settings.type) {
    // Both checks come before the conversation is built, so when one of them throws, no messages
    // are prepared.
    case 'veyra-cloud': {
      if (!VEYRA_API_URL) throw new Error('Veyra Cloud is not set up');
      await requireAccount();
      const chat = { sessionId, modelId: settings.modelPath };
      return new VeyraCloudChatService(await openCloudConversation(request), chat);
    }
    case 'openai':
      return new OpenAIChatService(await openCloudConversation(request), {
        title: 'OpenAI API',
        apiEndpoint: settings.modelPath,
        apiKey,
        openAIModel: model,
        extraJson: settings.openAIExtraJson,
      });
    case 'cohere':
      return new CohereChatService(await openCloudConversation(request), {
        title: 'Cohere API',
        apiKey,
        cohereModel: model,
      });
    case 'claude':
      return new ClaudeChatService(await openCloudConversation(request), {
        title: 'Claude API',
        apiEndpoint: settings.modelPath,
        apiKey,
        claudeModel: model,
      });
    case 'local':
      // The system prompt, history and greeting of the request aren't used in this case.
      return createNativeChatService(settings, formatOf(settings, request.character));
    default: {
      // The key is taken out first, because all other settings are written into the error message.
      const { apiKey: _, ...shown } = settings as InferenceSettings;
      throw new Error(`Unsupported inference setting: ${JSON.stringify(shown)}`);
    }
  }
}
