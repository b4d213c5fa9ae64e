/*
 * Gives callers one class through which they reach chat functions that live in separate modules.
 * Each static field holds the imported function of the same name, so a call through the class runs
 * that very function, with no wrapper, extra check or state in between. The references are taken
 * once, while the class is being defined. Importing this module therefore also loads the modules
 * behind all its fields, even for a caller that needs a single function.
 */
import { buildCharacter } from '../characters/buildCharacter.ts';
import { buildChatScreenParamsFromCharacter } from '../characters/buildChatScreenParams.ts';
import { getCharacterExpressionImages } from '../characters/expressionImages.ts';
import { getAllCharacters } from '../characters/getAllCharacters.ts';
import { contextualisePrompt } from './context/contextualisePrompt.ts';
import { describeImage } from './describeImage.ts';
import { getMyPromptSettingPresets, saveMyPromptSettingPresets } from './prompts/myPromptFormats.ts';
import { replacePromptPlaceholders } from './prompts/placeholders.ts';
import { formatPromptSettings, isHarmonyPrompt } from './prompts/promptSettings.ts';
import {
  buildCharacterDescription,
  buildCharacterPrompt,
  buildCloudSystemPrompt,
  buildRoleplayPrompt,
  buildUserDescription,
} from './prompts/promptTexts.ts';
import { formatPromptWithChatHistory } from './prompts/startPrompt.ts';
import { getChatService } from './replies/getChatService.ts';
import { getSamplerSettings } from './replies/samplerSettings.ts';
import { startREPL } from './replies/startREPL.ts';
import { unloadNativeInferenceEngine } from './replies/unloadNativeInferenceEngine.ts';
import { exportChatHistory } from './transfer/exportChatHistory.ts';
import { importChatHistory } from './transfer/importChatHistory.ts';

/** Collects the operations of this folder. Each is documented in its own file. */
export class ChatServiceUtils {
  /**
   * `readonly` is checked by TypeScript only. Replacing a field at run time, say with a spy,
   * changes calls made through the class, but not those of modules that import the function
   * directly.
   */
  static readonly getChatService = getChatService;
  static readonly startREPL = startREPL;
  static readonly getSamplerSettings = getSamplerSettings;
  static readonly unloadNativeInferenceEngine = unloadNativeInferenceEngine;

  static readonly contextualisePrompt = contextualisePrompt;
  static readonly describeImage = describeImage;

  static readonly getAllCharacters = getAllCharacters;
  static readonly buildCharacter = buildCharacter;
  static readonly buildChatScreenParamsFromCharacter = buildChatScreenParamsFromCharacter;
  static readonly getCharacterExpressionImages = getCharacterExpressionImages;

  /**
   * A call such as `ChatServiceUtils.buildUserDescription()` passes the class as `this`, while a
   * directly imported function gets undefined. Both ways give the same result only as long as the
   * function doesn't read `this`.
   */
  static readonly buildUserDescription = buildUserDescription;
  static readonly buildCharacterDescription = buildCharacterDescription;
  static readonly buildCharacterPrompt = buildCharacterPrompt;
  static readonly buildCloudSystemPrompt = buildCloudSystemPrompt;
  static readonly buildRoleplayPrompt = buildRoleplayPrompt;

  static readonly replacePromptPlaceholders = replacePromptPlaceholders;
  static readonly formatPromptSettings = formatPromptSettings;
  static readonly isHarmonyPrompt = isHarmonyPrompt;
  static readonly formatPromptWithChatHistory = formatPromptWithChatHistory;
  static readonly getMyPromptSettingPresets = getMyPromptSettingPresets;
  static readonly saveMyPromptSettingPresets = saveMyPromptSettingPresets;

  static readonly exportChatHistory = exportChatHistory;
  static readonly importChatHistory = importChatHistory;
}
