/** Reads a whole response or request. Throws when it is longer than `longest`. */
export async function readBody({ body }: { body: AsyncIterable<Buffer> }, longest: number): Promise<Buffer> {
  const parts: Buffer[] = [];
  let size = 0;
  for await (const part of body) {
    size += part.length;
    if (size > longest) throw new Error('The server sends too much');
    parts.push(part);
  }
  return Buffer.concat(parts);
}
