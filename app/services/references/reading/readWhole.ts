import { phone } from '../../../../phone/ports/phone.ts';

/** Largest size of a file in bytes, and of its text in characters. */
export const MAXIMUM_TEXT_LENGTH = 50_000_000;

export const TOO_LONG = 'This file holds more text than can be read.';

export async function readWhole(path: string): Promise<Uint8Array> {
  const bytes = await phone.files.readBytes(path, MAXIMUM_TEXT_LENGTH + 1);
  if (bytes.length > MAXIMUM_TEXT_LENGTH) throw new Error(TOO_LONG);
  return bytes;
}
