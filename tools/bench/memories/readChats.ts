export interface InventedChat {
  character: string;
  /** The messages, as a memory holds them. */
  rawText: string;
  summary: string;
  /** Said weeks later; the chat has the answer to it. */
  later?: string;
}

/** Paragraphs: a character's name alone, then its chats. "=" marks a summary, "?" what is said later. */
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
