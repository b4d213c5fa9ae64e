import { Database } from '../../database/Database.ts';

/** JSON of pairs: the user's consecutive messages, and the replies to them. */
export async function exportChatHistory(sessionId: string): Promise<string> {
  const database = await Database.getInstance();
  const pairs: [user: string[], replies: string[]][] = [];
  for (const { characterId, message } of await database.findChatHistoryBySessionId(sessionId)) {
    const fromUser = characterId === 'user';
    let pair = pairs.at(-1);
    if (!pair || (fromUser && pair[1].length)) {
      pair = [[], []];
      pairs.push(pair);
    }
    pair[fromUser ? 0 : 1].push(message);
  }
  return JSON.stringify({ internal: pairs.map((pair) => pair.map((texts) => texts.join('\n\n'))) });
}
