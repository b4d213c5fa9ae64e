export interface InventedChat {
  character: string;
  /** The chat's messages, in the form that memories store. */
  rawText: string;
  summary: string;
  /** What the user says weeks later. The chat contains the answer. */
  later?: string;
}

/**
 * The text consists of paragraphs: a character's name, then its chats. "=" marks a summary, and "?" marks what the user
 * says later.
 */
export function readChats(text: string): InventedChat[] {
  const chats: InventedChat[] = [];
  let character = '';
  for (const paragraph of text.trim().split('\n\n')) {
    const lines = paragraph.split('\n');
    const marked = (mark: string) => lines.find((line) => line.startsWith(mark))?.slice(mark.length);
    const summary = marked('= ');
    if (!summary) character = paragraph.toLowerCase();
    else {
      const said = lines.filter((line) => !/^[=?] /.test(line));
      const later = marked('? ');
      chats.push({ character, rawText: `${said.join('\n')}\n`, summary, ...(later && { later }) });
    }
  }
  return chats;
}
