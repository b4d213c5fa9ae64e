import type { Character } from '../../../models/characters/Character.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import type { Persona } from '../../../models/User.ts';
import type { ChatHistoryEntry } from '../../database/ChatTables.ts';
import type { GroupChatScreenParams } from '../../roleplay/openSceneChat.ts';
import { plainCharacter } from '../../roleplay/plainCharacter.ts';
import { replacePromptPlaceholders } from '../prompts/placeholders.ts';
import type { ChatMessage } from '../turns/ChatState.ts';

/** He has no part of his own. What he tells stands in square brackets. */
export const NARRATOR_PARTICIPANT = plainCharacter({
  id: 'narrator',
  type: 'preset',
  name: 'Narrator',
  description: 'A character that narrates the story.',
  imageName: 'characters/writer.jpg',
});
/** For whoever didn't speak last. */
export const RANDOM_PARTICIPANT = 'random';
/** Whom the engine takes for its character: it speaks for all of them. */
export const STAGE = plainCharacter({ id: 'roleplay', type: 'roleplay', name: '', description: '' });

/** A scene is read as a script, whatever format the model has learned. */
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

/** A line that nothing breaks, up to its end. */
const LINE = String.raw`line ::= [^\r\n\x0b\x0c\x85\u2028\u2029]+ "\n"`;
const SPOKEN = `root ::= line\n${LINE}`;
const TOLD = `root ::= "[" line "]"\n${LINE}`;
const LAST_SENTENCE_END = /^[\s\S]*[.!?*"”]/;

export type Scene = Pick<GroupChatScreenParams, 'participants' | 'interactivity' | 'sceneDesc'>;

export const isNarrator = (speakerId: string): boolean => speakerId === NARRATOR_PARTICIPANT.id;

/** Who speaks in a chat. */
export interface Cast {
  participants: readonly Character[];
  /** Also of those who have left the scene, by id. */
  names: Readonly<Record<string, unknown>>;
  persona: Persona;
}

/** Who plays, and how the scene begins. */
export function buildScenePrompt({ participants, interactivity, sceneDesc }: Scene, persona: Persona): string {
  const user = interactivity === 'user' ? `${persona.name}: ${persona.desc}\n\n` : '';
  const cast = participants.map(({ type, charCard: { data } }) => {
    const description = `${data.description}. ${data.personality}`;
    return `${data.name}: ${replacePromptPlaceholders(description, persona, data.name, type)}`;
  });
  return `${RULES}${user}${cast.join('\n-----\n')}\n      \nThe scene begins: ${sceneDesc}]`;
}

/** A line as the script has it. */
export function toScript(
  { characterId, message }: Pick<ChatHistoryEntry, 'characterId' | 'message'>,
  { names, persona }: Pick<Cast, 'names' | 'persona'>,
): string {
  const name = characterId === 'user' ? persona.name : names[characterId];
  return typeof name === 'string' ? `${name}: ${message.trim()}` : message;
}

const backgroundInfo = (text: string | null) => (text ? `\n\n[Background info: ${text}]\n\n` : '');

/**
 * Asks the model for one line of the speaker. `unsent`: what it hasn't read yet, oldest first. `context`: what the
 * scene's documents say to this.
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
  // Otherwise he would go on in the middle of somebody's line.
  if (isNarrator(speakerId)) return { text: text.endsWith('\n\n') ? text : `${text}\n\n`, grammar: TOLD };
  const speaker = cast.participants.find(({ id }) => id === speakerId);
  if (!speaker) throw new Error('Selected character not found in participants.');
  return { text: `${text}\n${speaker.charCard.data.name}: `, grammar: SPOKEN };
}

/** What the user has somebody say. */
export function writeLine(speakerId: string, text: string): string {
  const line = text.trim();
  return isNarrator(speakerId) && !/^\[[\s\S]*\]$/.test(line) ? `[${line}]` : line;
}

/** What the model has written so far, as a line of the speaker; "" while there is none. */
export function readLine(speakerId: string, reply: string): string {
  const [line = ''] = reply.trim().split('\n');
  if (!isNarrator(speakerId)) return line.trim();
  const told = line.replace(/^\[/, '').replace(/\]$/, '').trim();
  return told && `[${told}]`;
}

/** A line whose length is limited ends with its last whole sentence, where it has one. */
export function endWithSentence(speakerId: string, line: string): string {
  const sentences = LAST_SENTENCE_END.exec(line)?.[0];
  return sentences ? readLine(speakerId, sentences) : line;
}
