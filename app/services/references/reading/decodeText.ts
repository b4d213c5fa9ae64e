import { interfaceLanguage } from '../../../i18n/translation.ts';

const DECLARED = /(?:charset|encoding)\s*=\s*["']?([\w-]+)/i;
const OLD_WINDOWS = 'windows-1252';

/** Encodings from before UTF-8, by language. The stricter one comes first. */
const OLD_ENCODINGS: Record<string, readonly string[]> = {
  ja: ['euc-jp', 'shift_jis'],
  ko: ['euc-kr'],
  pl: ['iso-8859-2', 'windows-1250'],
  ru: ['windows-1251'],
  vi: ['windows-1258'],
  zh: ['gb18030'],
};
/** Control characters: the result of a wrong encoding. */
const CONTROL_CHARACTER = /[\u0080-\u009f]/;
const CYRILLIC = /\p{Script=Cyrillic}/gu;
const NEXT_TO_LATIN = /(?<=\p{Script=Latin})\p{Script=Cyrillic}|\p{Script=Cyrillic}(?=\p{Script=Latin})/gu;

export const NO_TEXT = 'This file holds no text.';

/** The text of a file in any common encoding. */
export function decodeText(bytes: Uint8Array): string {
  const text = decode(bytes);
  if (text.includes('\0')) throw new Error(NO_TEXT);
  return text;
}

function decode(bytes: Uint8Array): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  return (
    decodeStrictly(bytes, 'utf-8') ??
    decodeAsDeclared(bytes) ??
    decodeByLanguage(bytes) ??
    new TextDecoder(OLD_WINDOWS).decode(bytes)
  );
}

function decodeStrictly(bytes: Uint8Array, encoding: string): string | undefined {
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(bytes);
  } catch {
    return undefined;
  }
}

/** Uses the encoding that the text declares. */
function decodeAsDeclared(bytes: Uint8Array): string | undefined {
  const start = new TextDecoder(OLD_WINDOWS).decode(bytes.subarray(0, 1024));
  const name = DECLARED.exec(start)?.[1];
  // Decoding as UTF-8 has failed before.
  if (!name || /^utf-?8$/i.test(name)) return undefined;
  try {
    return new TextDecoder(name).decode(bytes);
  } catch {
    return undefined;
  }
}

/** Tries the old encodings of the interface language. */
function decodeByLanguage(bytes: Uint8Array): string | undefined {
  for (const encoding of OLD_ENCODINGS[interfaceLanguage()] ?? []) {
    const text = decodeStrictly(bytes, encoding)?.normalize();
    if (text !== undefined && !CONTROL_CHARACTER.test(text) && !isWesternText(text)) return text;
  }
  return undefined;
}

/** A Western text read as Cyrillic has Cyrillic letters inside Latin words, in place of accented ones. */
function isWesternText(text: string): boolean {
  const count = text.match(CYRILLIC)?.length ?? 0;
  return count > 0 && (text.match(NEXT_TO_LATIN)?.length ?? 0) > count / 2;
}
