import type { Answer } from './outgoing.ts';

/** All bytes of an answer. A server may send more than any memory holds, or without end: then this fails. */
export async function wholeBody({ body }: Answer, longest: number): Promise<Buffer> {
  const parts: Buffer[] = [];
  let size = 0;
  for await (const part of body) {
    size += part.length;
    if (size > longest) throw new Error('The server sends too much');
    parts.push(part);
  }
  return Buffer.concat(parts);
}
