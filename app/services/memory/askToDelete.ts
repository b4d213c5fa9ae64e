import { Database } from '../database/Database.ts';
import { ask } from '../utils/alerts.ts';

/** Asks before one chat or, without an id, all chats are deleted, and whether their memories are deleted, too. */
export async function askToDelete(
  title: string,
  question: string,
  sessionId?: string,
): Promise<'chat' | 'chat and memories' | undefined> {
  const { MEMORY } = await Database.getInstance();
  const chat = { text: 'Delete', style: 'destructive' as const };
  const both = { text: 'Delete With Memories', style: 'destructive' as const };
  const isRemembered = (await MEMORY.countMemoriesOfChat(sessionId)) > 0;
  const buttons = [{ text: 'Cancel', style: 'cancel' as const }, chat, ...(isRemembered ? [both] : [])];
  const pressed = await ask(title, question, buttons);
  return ([undefined, 'chat', 'chat and memories'] as const)[pressed];
}
