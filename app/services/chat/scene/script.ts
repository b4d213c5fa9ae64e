import type { Character } from '../../../models/characters/Character.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import type { Persona } from '../../../models/User.ts';
import type { ChatHistoryEntry } from '../../database/ChatTables.ts';
import { createSimpleCharacter } from '../../roleplay/createSimpleCharacter.ts';
import type { GroupChatScreenParams } from '../../roleplay/openSceneChat.ts';
import { replacePromptPlaceholders } from '../prompts/placeholders.ts';
import type { ChatMessage } from '../turns/ChatState.ts';

/** Isn't one of the participants. The narrator's lines are in square brackets. */
export const NARRATOR_PARTICIPANT = createSimpleCharacter({
  id: 'narrator',
  type: 'preset',
  name: 'Narrator',
  description: 'A character that narrates the story.',
  imageName: 'characters/writer.jpg',
});
/** Anybody but the last speaker. */
export const RANDOM_PARTICIPANT = 'random';
/** The engine needs one character, though it speaks for all of them. */
export const SCENE_CHARACTER = createSimpleCharacter({ id: 'roleplay', type: 'roleplay', name: '', description: '' });

/** Scenes are plain scripts, whatever prompt format the model was trained with. */
export const SCRIPT_FORMAT: PromptSettings = {
  name: '',
  description: '',
  sys_prompt_start: '',
  sys_prompt_end: '\n\n',
  antiprompt: '\n\n',
  input_prefix: '\n',
  input_suffix: '\n',
  context_prefix: '',
  attach_to_model_path: null,
};

const RULES = `[The following is a roleplay scene between the characters. Character names and actions/speech are separate by a colon, actions are enclosed in asterisks.

Character descriptions:

The "narrator" or "dungeon master" runs the scenario, describing scenes, environments, and advances the story. Their text is enclosed in square brackets.
----------
`;

/** Grammar of one line, without line breaks of any kind. */
const LINE = String.raw`line ::= [^\r\n\x0b\x0c\x85\u2028\u2029]+ "\n"`;
const SPOKEN = `root ::= line\n${LINE}`;
const TOLD = `root ::= "[" line "]"\n${LINE}`;
const LAST_SENTENCE_END = /^[\s\S]*[.!?…。！？*"”]/;

export type Scene = Pick<GroupChatScreenParams, 'participants' | 'interactivity' | 'sceneDesc'>;

export const isNarrator = (speakerId: string): boolean => speakerId === NARRATOR_PARTICIPANT.id;

/** Who speaks in a chat. */
export interface Cast {
  participants: readonly Character[];
  /** By id. Also of those who have left the scene. */
  names: Readonly<Record<string, unknown>>;
  persona: Persona;
}

export function buildScenePrompt({ participants, interactivity, sceneDesc }: Scene, persona: Persona): string {
  const user = interactivity === 'user' ? `${persona.name}: ${persona.desc}\n\n` : '';
  const cast = participants.map(({ type, charCard: { data } }) => {
    const description = `${data.description}. ${data.personality}`;
    return `${data.name}: ${replacePromptPlaceholders(description, persona, data.name, type)}`;
  });
  return `${RULES}${user}${cast.join('\n-----\n')}\n      \nThe scene begins: ${sceneDesc}]`;
}

export function toScript(
  { characterId, message }: Pick<ChatHistoryEntry, 'characterId' | 'message'>,
  { names, persona }: Pick<Cast, 'names' | 'persona'>,
): string {
  const name = characterId === 'user' ? persona.name : names[characterId];
  return typeof name === 'string' ? `${name}: ${message.trim()}` : message;
}

const backgroundInfo = (text: string | null) => (text ? `\n\n[Background info: ${text}]\n\n` : '');

/**
 * The request for one line of the speaker. `unsent`: lines that the model hasn't read yet, oldest first. `context`:
 * passages of the scene's documents.
 */
export function askForLine(
  speakerId: string,
  unsent: readonly ChatMessage[],
  cast: Cast,
  context: string | null = null,
): { text: string; grammar: string } {
  const lines = unsent.map((line) => {
    const end = isNarrator(line.characterId) ? '\n\n' : '';
    return `${backgroundInfo(line.lorebookContext)}\n\n${toScript(line, cast)}${end}`;
  });
  const text = lines.join('\n') + backgroundInfo(context);
  // Otherwise the narrator would continue somebody's line.
  if (isNarrator(speakerId)) return { text: text.endsWith('\n\n') ? text : `${text}\n\n`, grammar: TOLD };
  const speaker = cast.participants.find(({ id }) => id === speakerId);
  if (!speaker) throw new Error('Selected character not found in participants.');
  return { text: `${text}\n${speaker.charCard.data.name}: `, grammar: SPOKEN };
}

/** A line that the user has written for the speaker. */
export function writeLine(speakerId: string, text: string): string {
  const line = text.trim();
  return isNarrator(speakerId) && !/^\[[\s\S]*\]$/.test(line) ? `[${line}]` : line;
}

/** The speaker's line, from the model's reply so far. Some models write the speaker's name again. */
export function readLine(speakerId: string, reply: string, name = ''): string {
  const [line = ''] = reply.trim().split('\n');
  if (!isNarrator(speakerId)) return (name && line.startsWith(`${name}:`) ? line.slice(name.length + 1) : line).trim();
  const told = line.replace(/^\[/, '').replace(/\]$/, '').trim();
  return told && `[${told}]`;
}

/** Cuts a line of limited length after its last complete sentence, if it has one. */
export function endWithSentence(speakerId: string, line: string): string {
  const sentences = LAST_SENTENCE_END.exec(line)?.[0];
  return sentences ? readLine(speakerId, sentences) : line;
}
