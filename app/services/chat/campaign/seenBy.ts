import { removeThinkingTags, withoutThoughts } from '../../utils/text.ts';
import type { ChatHistoryTurn } from '../ChatService.ts';
import type { CampaignPlayer } from './Campaign.ts';

/** The game master, and the user's character. The model plays those after it. */
export const DM = -1;
export const USER = 0;

export interface CampaignParticipant extends CampaignPlayer {
  id: number;
}

export interface CampaignLogEntry {
  playerId: number;
  message: string;
}

/** The game master, then the players in their order. */
export const listParticipants = (players: readonly CampaignPlayer[]): CampaignParticipant[] => [
  { id: DM, name: 'DM', description: 'the Dungeon Master.' },
  ...players.map((player, id) => ({ ...player, id })),
];

export function findParticipant(participants: readonly CampaignParticipant[], id: number): CampaignParticipant {
  const found = participants.find((participant) => participant.id === id);
  if (!found) throw new Error(`Player with id ${id} not found`);
  return found;
}

/** The game as a chat of one participant: their own lines, and the lines of all others as messages of the user. */
export function seenBy(
  viewerId: number,
  log: readonly CampaignLogEntry[],
  participants: readonly CampaignParticipant[],
): { history: ChatHistoryTurn[]; unanswered: string } {
  const history: ChatHistoryTurn[] = [];
  for (const { playerId, message } of log) {
    const line = toLine(findParticipant(participants, playerId), message);
    const last = history.at(-1);
    if (playerId === viewerId) history.push({ fromUser: false, message: playerId === DM ? message : line });
    else if (last?.fromUser) last.message = `${last.message}\n${line}`.trim();
    else history.push({ fromUser: true, message: line.trim() });
  }
  const unanswered = history.at(-1)?.fromUser ? history.pop() : undefined;
  return { history, unanswered: unanswered?.message ?? '' };
}

/** Models often begin a reply with their own name, which is added here anyway. */
function toLine({ name }: CampaignParticipant, message: string): string {
  const text = removeThinkingTags(message);
  const said = text.startsWith(name) && /^[:\s]/.test(text.slice(name.length)) ? text.slice(name.length + 1) : text;
  return `${name}: ${said.trim()}`;
}

/** For the screen, which shows the name above the message. */
export const withoutName = (name: string, message: string): string =>
  (message.startsWith(`${name}:`) ? message.slice(name.length + 1) : message).trim();

/** Where the reply of a player begins to speak for somebody else; -1 when it doesn't. Reasoning is ignored. */
export function findForeignWords(text: string, others: readonly string[]): number {
  const said = Math.max(0, text.lastIndexOf(withoutThoughts(text)));
  const speakers = [...text.slice(said).matchAll(/^[\s*_]*([^:\n]+):/gm)];
  const other = speakers.find(([, name = '']) => others.includes(name.replace(/[*_]+$/, '')));
  return other ? said + other.index : -1;
}

const WHO_PLAYS = 'A DnD (Dungeons and Dragons) session contains the following players:';

export function buildTurnPrompt(
  { id, name }: CampaignParticipant,
  participants: readonly CampaignParticipant[],
): string {
  const players = participants.filter((one) => one.id !== DM).map((one) => `${one.name}: ${one.description}`);
  const prompt = `${WHO_PLAYS}\n\n${players.join('\n')}`;
  if (id <= USER) return prompt;
  return `${prompt}\n\nThe User is a DM (Dungeon Master) in charge of running a DnD session. You are a player in this session, playing as ${name}. Act along with the adventure, taking appropriate actions in each scenario. Ask the DM for clarification if needed before deciding on the best action to take. Only output the character's actions, the DM will continue the scenario.`;
}
