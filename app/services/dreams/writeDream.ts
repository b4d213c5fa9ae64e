import { phone } from '../../../phone/ports/phone.ts';
import { DREAM_APP_PATH, PROMPT_CACHE_LOCAL_FILE_PATH_BASE } from '../../config/folders.ts';
import type { Character } from '../../models/characters/Character.ts';
import { DEFAULT_PERSONA, type InferenceSettings, type Persona } from '../../models/User.ts';
import { replacePromptPlaceholders } from '../chat/prompts/placeholders.ts';
import { formatPromptSettings, markReply } from '../chat/prompts/promptSettings.ts';
import { buildCharacterDescription, buildCharacterPrompt, buildUserDescription } from '../chat/prompts/promptTexts.ts';
import { Database } from '../database/Database.ts';
import { memoryText } from '../memory/memoryText.ts';
import { findJobEngine } from '../tasks/findJobEngine.ts';
import { type TaskRecord, taskPromptFormat } from '../tasks/TaskRecord.ts';
import {
  DREAM_PROACTIVE_CONTINUE_CHAT_TASK_ID_PREFIX,
  DREAM_PROACTIVE_RND_TOPIC_TASK_ID_PREFIX,
} from '../tasks/taskIds.ts';
import { humaniseDuration } from '../utils/dates.ts';
import { join } from '../utils/paths.ts';
import { getFirstName, removeThinkingTags } from '../utils/text.ts';
import { DREAM_KEYWORDS } from './DREAM_KEYWORDS.ts';
import type { DreamTaskInput } from './dreamTasks.ts';

const INTRODUCTION = 'You are a creative writer. Using the following information:';
const RECENT_MESSAGES = 5;

/** Grammar for one line that isn't empty. The line breaks in the character class are literal. */
const ONE_LINE = [
  'root ::= msg',
  '',
  '# Excludes various line break characters',
  'msg ::= [^\r\n\v\f\x85\u2028\u2029]+',
].join('\n');

interface Dream {
  id: string;
  note: string;
  prompt: string;
  replyStart: string;
  chatUntil?: number;
}

/**
 * Creates a task for a message that continues one of the character's chats or starts a new topic, all with the same
 * probability. Undefined when there is nothing to write about.
 */
export async function writeDream(character: Character): Promise<TaskRecord | undefined> {
  const setUp = await findJobEngine(character.id);
  if (!setUp) return undefined;
  const persona = setUp.persona ?? DEFAULT_PERSONA;
  const database = await Database.getInstance();
  const chats = (await database.getChatHistoryGroups()).filter(({ characterId }) => characterId === character.id);
  const chat = chats[Math.floor(Math.random() * (chats.length + 1))];
  const dream = chat ? await continueChat(character, persona, chat.sessionId) : await startNewTopic(character, persona);
  return dream && taskOf(dream, character, persona, setUp);
}

async function continueChat(character: Character, persona: Persona, sessionId: string): Promise<Dream | undefined> {
  const database = await Database.getInstance();
  const messages = await database.findChatHistoryBySessionId(sessionId, 0, null, RECENT_MESSAGES);
  const newest = messages.at(-1);
  // What has no reply goes back into the message field when the chat opens.
  if (!newest || newest.characterId === 'user') return undefined;
  const { name } = character.charCard.data;
  const passed = humaniseDuration(Math.floor((Date.now() - newest.timestamp) / 1000), 'en');
  const lines = messages.map(
    ({ characterId, message }) =>
      `${getFirstName(characterId === 'user' ? persona.name : name)}: ${removeThinkingTags(message)}\n`,
  );
  const fill = placeholdersOf(character, persona);
  return {
    id: `${DREAM_PROACTIVE_CONTINUE_CHAT_TASK_ID_PREFIX}${sessionId}.json`,
    note: `${getFirstName(name)} continues the conversation...`,
    prompt: [
      INTRODUCTION,
      fill(buildUserDescription()),
      fill(buildCharacterPrompt(character)),
      `${lines.join('')}\n  \nContinue the conversation for ${getFirstName(name)} after some time passes.`,
    ].join('\n\n'),
    replyStart: `[...${passed} passed...]\n\n${name}: `,
    chatUntil: newest.timestamp,
  };
}

async function startNewTopic(character: Character, persona: Persona): Promise<Dream | undefined> {
  const { name, personality } = character.charCard.data;
  if (!personality) return undefined;
  const summary = await takeFreshSummary(character.id);
  const subject = summary ?? `${buildCharacterDescription(character.charCard)} Keywords: ${twoKeywords().join(',')}.`;
  const fill = placeholdersOf(character, persona);
  return {
    id: `${DREAM_PROACTIVE_RND_TOPIC_TASK_ID_PREFIX}${character.id}.json`,
    note: `${getFirstName(name)} is ${summary ? 'thinking about a conversation you had earlier' : 'dreaming up of a random topic'}...`,
    prompt: [
      INTRODUCTION,
      fill(buildUserDescription()),
      `${fill(subject)}\n  \nWrite a short text message that ${getFirstName(name)} sends to ${getFirstName(persona.name)}.`,
    ].join('\n\n'),
    replyStart: `${name}: `,
  };
}

/** The newest memory, if it is newer than the last one that was used. */
async function takeFreshSummary(characterId: string): Promise<string | undefined> {
  const key = `dream_latestConvoSummaryTimestamp_${characterId}`;
  const { MEMORY } = await Database.getInstance();
  const used = Number.parseInt((await phone.store.get(key)) ?? '', 10) || 0;
  const memories = await MEMORY.findMemoriesByCharacterId(characterId);
  const fresh = memories.find(({ summary, minTimestamp }) => summary && minTimestamp > used);
  if (!fresh?.summary) return undefined;
  await phone.store.set(key, String(fresh.minTimestamp));
  return memoryText(fresh.summary);
}

function twoKeywords(): string[] {
  const first = Math.floor(Math.random() * DREAM_KEYWORDS.length);
  const step = 1 + Math.floor(Math.random() * (DREAM_KEYWORDS.length - 1));
  return [first, (first + step) % DREAM_KEYWORDS.length].map((place) => DREAM_KEYWORDS[place] ?? '');
}

const placeholdersOf = (character: Character, persona: Persona) => (text: string) =>
  replacePromptPlaceholders(text, persona, character.charCard.data.name, character.type);

function taskOf(dream: Dream, character: Character, persona: Persona, setUp: InferenceSettings): TaskRecord {
  const format = formatPromptSettings(setUp.promptSettings, persona, character.charCard.data.name, character.type);
  const input: DreamTaskInput = {
    modelPath: setUp.modelPath,
    promptCachePath: join(PROMPT_CACHE_LOCAL_FILE_PATH_BASE, 'dream'),
    logPath: join(DREAM_APP_PATH, 'infer.log'),
    msgs: [{ role: 'system', msg: dream.prompt, grammar: null, imgPath: null }],
    replyStart: markReply(dream.replyStart, format),
    grammar: ONE_LINE,
    ...taskPromptFormat(format),
    chatUntil: dream.chatUntil,
  };
  const { id, note } = dream;
  return { id, type: 'infer', note, inputJSON: JSON.stringify(input), queuePosition: 0, timeTakenMs: 0 };
}
