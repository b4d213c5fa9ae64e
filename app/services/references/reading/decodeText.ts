const DECLARED = /(?:charset|encoding)\s*=\s*["']?([\w-]+)/i;
const OLD_WINDOWS = 'windows-1252';

export const NO_TEXT = 'This file holds no text.';

/** The text of a file, whatever its editor saved it as. What isn't UTF-8 is in the encoding that it names, if any. */
export function decodeText(bytes: Uint8Array): string {
  const text = decode(bytes);
  if (text.includes('\0')) throw new Error(NO_TEXT);
  return text;
}

function decode(bytes: Uint8Array): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return declaredDecoder(bytes).decode(bytes);
  }
}

function declaredDecoder(bytes: Uint8Array): TextDecoder {
  const start = new TextDecoder(OLD_WINDOWS).decode(bytes.subarray(0, 1024));
  const name = DECLARED.exec(start)?.[1] ?? OLD_WINDOWS;
  try {
    // Who names UTF-8 here is wrong.
    return new TextDecoder(/^utf-?8$/i.test(name) ? OLD_WINDOWS : name);
  } catch {
    return new TextDecoder(OLD_WINDOWS);
  }
}
