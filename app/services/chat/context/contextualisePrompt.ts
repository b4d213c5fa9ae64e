import { phone } from '../../../../phone/ports/phone.ts';
import type { Character } from '../../../models/characters/Character.ts';
import { DEFAULT_PERSONA, type InferenceSettings } from '../../../models/User.ts';
import { memoryText } from '../../memory/memoryText.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { getHumanFriendlyTimeInterval } from '../../utils/dates.ts';
import { getFirstName } from '../../utils/text.ts';
import type { ChatServiceMessage } from '../ChatService.ts';
import { describeImage } from '../describeImage.ts';
import { replacePromptPlaceholders } from '../prompts/placeholders.ts';
import type {
  AgentExecutionContext,
  AgentSource,
  MemorySource,
  OnAgentStatus,
  RecalledMemory,
  ReferenceSource,
  ToolResult,
} from './contextSources.ts';
import { cutToFit } from './cutToFit.ts';
import { asksForImage, IMAGE_PROMPT_GRAMMAR, IMAGE_REQUEST, IMAGE_REQUEST_WITHOUT_MODEL } from './imageRequest.ts';
import { outputText, runTool } from './tools.ts';

export interface MessageToContextualise {
  message: string;
  /** The engine set-up that this chat uses. */
  inferenceSettings: InferenceSettings;
  character: Character;
  imageUri?: string | null;
  attachedFile?: { name: string | null; uri: string } | null;
  memoryService?: MemorySource | null;
  referenceService?: ReferenceSource | null;
  agentsService?: AgentSource | null;
  agentContext: AgentExecutionContext;
  onAgentStatus?: OnAgentStatus;
  /** Something of the message left this device on its way to becoming context. */
  onNonLocal?(): void;
  onMemoryRecalled?(memory: RecalledMemory): void;
  onReferenceInjected?(text: string): void;
  onImageDescribed?(description: string): void;
}

/**
 * The turns to send for one message of the user: the message, and around it what the model should know. Context before
 * the message is background, context behind it asks for action.
 */
export async function contextualisePrompt(request: MessageToContextualise): Promise<ChatServiceMessage[]> {
  const { message, character, agentsService, inferenceSettings } = request;
  const userTurn: ChatServiceMessage = {
    role: 'user',
    msg: message,
    grammar: (await agentsService?.getGrammar()) ?? null,
    imgPath: request.imageUri ? await downsize(request.imageUri) : null,
  };
  if (userTurn.imgPath && inferenceSettings.visionModelPath === 'mobilevlm') {
    return [{ ...userTurn, msg: await describeInWords(request, userTurn.imgPath), imgPath: null }];
  }

  const imageWanted = asksForImage(message, character);
  if (imageWanted && character.imgGenSettings) {
    const wish = await provideContext(request, IMAGE_REQUEST);
    return [userTurn, contextTurn(filled(request, wish), IMAGE_PROMPT_GRAMMAR)];
  }
  if (request.attachedFile) {
    return withResult(request, userTurn, await readDocument(request, request.attachedFile));
  }

  const background = [await findReferences(request), await recallMemories(request)]
    .filter((text) => text !== '')
    .map((text) => contextTurn(text));
  const results = (await agentsService?.run(message, request.agentContext, request.onAgentStatus ?? (() => {}))) ?? [];
  const last = results.at(-1);
  if (last) {
    const output = withoutRepeatedMessage(outputText(last), message);
    return [...background, ...(await withResult(request, userTurn, { ...last, output }))];
  }
  if (!imageWanted) return [...background, userTurn];
  const notice = await provideContext(request, IMAGE_REQUEST_WITHOUT_MODEL);
  return [...background, ...(await withResult(request, userTurn, notice))];
}

const contextTurn = (msg: string, grammar: string | null = null): ChatServiceMessage => ({
  role: 'context',
  msg,
  grammar,
});

function filled({ inferenceSettings, character }: MessageToContextualise, result: ToolResult): string {
  const firstName = getFirstName(character.charCard.data.name);
  const persona = inferenceSettings.persona ?? DEFAULT_PERSONA;
  return replacePromptPlaceholders(outputText(result), persona, firstName, character.type);
}

/** The message with a tool's result behind it; the result's grammar rules the reply. */
async function withResult(
  request: MessageToContextualise,
  userTurn: ChatServiceMessage,
  result: ToolResult,
): Promise<ChatServiceMessage[]> {
  const text = await cutToFit(filled(request, result), request.inferenceSettings);
  const turn = { ...userTurn, grammar: result.grammar ?? userTurn.grammar };
  return text.trim() ? [turn, contextTurn(text)] : [turn];
}

async function downsize(imageUri: string): Promise<string> {
  return phone.images.resize(imageUri, await UserSettingsService.getSetting(UserSettingKey.IMG_RECOGNITION_DOWNSIZE));
}

/** The message with its picture in words. */
async function describeInWords(request: MessageToContextualise, image: string): Promise<string> {
  const inCloud = request.inferenceSettings.type === 'veyra-cloud';
  const description = await describeImage(image, inCloud);
  if (inCloud) request.onNonLocal?.();
  request.onImageDescribed?.(description);
  return `(Shows an image: ${description})\n\n${request.message}`;
}

function provideContext(request: MessageToContextualise, context: string): Promise<ToolResult> {
  const { agentContext, onAgentStatus } = request;
  return runTool({
    toolId: 'provide-context',
    parameters: { context },
    previous: { output: '' },
    originalInput: '',
    agentContext,
    onAgentStatus,
  });
}

/** Reads the document, keeps it among the references, and gives a text that presents it. */
async function readDocument(
  request: MessageToContextualise,
  { name, uri }: { name: string | null; uri: string },
): Promise<ToolResult> {
  const { agentContext, onAgentStatus } = request;
  const common = { originalInput: uri, agentContext, onAgentStatus };
  const text = await runTool({
    ...common,
    toolId: 'extract-text-from-file',
    parameters: { fileUri: '{{input}}' },
    previous: { output: uri },
  });
  const threshold = await UserSettingsService.getSetting(UserSettingKey.REFERENCE_SUMMARY_THRESHOLD);
  return runTool({
    ...common,
    toolId: 'veyra-add-to-references',
    parameters: { fileName: name || 'unnamed-file', text: '{{input}}', summaryThreshold: String(threshold) },
    previous: text,
  });
}

async function findReferences({
  message,
  referenceService,
  onReferenceInjected,
}: MessageToContextualise): Promise<string> {
  const passages = await referenceService?.getContext(message);
  if (!passages?.length) return '';
  const settings = await UserSettingsService.getMultipleSettings([
    UserSettingKey.REFERENCE_INJECT_PREFIX,
    UserSettingKey.REFERENCE_INJECT_SUFFIX,
    UserSettingKey.REFERENCE_MAX_INJECTIONS,
  ]);
  const text = passages
    .slice(0, settings[UserSettingKey.REFERENCE_MAX_INJECTIONS])
    .map(({ content }) => content)
    .join('\n\n');
  if (!text) return '';
  onReferenceInjected?.(text);
  return settings[UserSettingKey.REFERENCE_INJECT_PREFIX] + text + settings[UserSettingKey.REFERENCE_INJECT_SUFFIX];
}

async function recallMemories({
  message,
  character,
  memoryService,
  onMemoryRecalled,
}: MessageToContextualise): Promise<string> {
  const firstName = getFirstName(character.charCard.data.name);
  const memories = (await memoryService?.recall(message, firstName)) ?? [];
  const [first] = memories;
  if (!first) return '';
  onMemoryRecalled?.(first);
  const texts = memories.map(({ summary, rawText }) => memoryText(summary || rawText || '')).join('\n');
  if (!texts.trim()) return '';
  if (memories.length === 1 && first.id === 0) return texts;
  const interval = getHumanFriendlyTimeInterval((Date.now() - first.maxTimestamp) / 1000, 'en');
  return `${firstName} remembers a previously ${interval} ago:\n[${texts}]`;
}

/** Agents may repeat what the user wrote, which the model gets anyway. */
function withoutRepeatedMessage(output: string, message: string): string {
  if (!message.trim()) return output;
  const repeated = message.trim().split('\n');
  const lines = output.split('\n');
  const kept: string[] = [];
  for (let index = 0; index < lines.length; ) {
    const start = index;
    if (repeated.every((line, offset) => lines[start + offset]?.trim() === line.trim())) index += repeated.length;
    else kept.push(lines[index++] as string);
  }
  return kept.join('\n');
}
