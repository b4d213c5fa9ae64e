import type { NewChunk } from '../../database/DBReferenceService.ts';

const SHORTEST = 1000;
const LONGEST = 2002;

/**
 * Overlapping pieces of the text, and above them a tree of summaries to be written: each stands for two of the level
 * below, and the last for the whole text.
 */
export function cutIntoChunks(text: string): NewChunk[] {
  const chunks: NewChunk[] = cut(text).map((content) => ({ content, children: [] }));
  let start = 0;
  while (chunks.length - start > 1) {
    const end = chunks.length;
    for (let left = start; left < end; left += 2) {
      chunks.push({ content: null, children: [left, left + 1].filter((place) => place < end) });
    }
    start = end;
  }
  return chunks;
}

function cut(text: string): string[] {
  const pieces: string[] = [];
  for (let start = 0; start < text.length; ) {
    const end = findEnd(text, start);
    pieces.push(text.slice(start, end));
    start += Math.floor(((end - start) * 2) / 3);
  }
  return pieces;
}

/** After a line break, unless the next one is far. */
function findEnd(text: string, start: number): number {
  if (start + SHORTEST >= text.length) return start + SHORTEST;
  const possible = text.slice(start + SHORTEST, start + LONGEST);
  const lineEnd = possible.indexOf('\n');
  return start + SHORTEST + (lineEnd < 0 ? possible.length : lineEnd + 1);
}
