import type { NewChunk } from '../../database/DBReferenceService.ts';

const MINIMUM_LENGTH = 1000;
const MAXIMUM_LENGTH = 2002;

/**
 * Overlapping chunks of the text, followed by empty ones for a tree of summaries: each sums up two of the level below,
 * the last one the whole text.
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

/** At a line break, if there is one near enough. */
function findEnd(text: string, start: number): number {
  if (start + MINIMUM_LENGTH >= text.length) return start + MINIMUM_LENGTH;
  const possible = text.slice(start + MINIMUM_LENGTH, start + MAXIMUM_LENGTH);
  const lineEnd = possible.indexOf('\n');
  return start + MINIMUM_LENGTH + (lineEnd < 0 ? possible.length : lineEnd + 1);
}
