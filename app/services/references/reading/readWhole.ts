import { phone } from '../../../../phone/ports/phone.ts';

/** Bytes of a file's text, and letters of what is made of it: ten times the Bible, and no more than a page can take. */
export const LONGEST_TEXT = 50_000_000;

export const TOO_LONG = 'This file holds more text than can be read.';

export async function readWhole(path: string): Promise<Uint8Array> {
  const bytes = await phone.files.readBytes(path, LONGEST_TEXT + 1);
  if (bytes.length > LONGEST_TEXT) throw new Error(TOO_LONG);
  return bytes;
}
