import { t } from '../../../i18n/translation.ts';

/** Removes what was copied with a key: white space, also invisible characters, and "Bearer" before it. */
export function trimKey(key: string): string {
  return key.replace(/^[\s\u200B\u2060]*(?:Bearer\s+)?|[\s\u200B\u2060]+$/gi, '');
}

/** The key for a request header, which can't contain every character. */
export function keyToSend(key: string): string {
  const trimmed = trimKey(key);
  const [wrong] = /[^\t\x20-\x7E\x80-\xFF]/u.exec(trimmed) ?? [];
  if (wrong === undefined) return trimmed;
  const sign = /[\p{L}\p{N}\p{P}\p{S}]/u.test(wrong) ? `"${wrong}"` : t('a line break or another hidden sign');
  throw new Error(t('The API key can not be sent, for it holds {{sign}}. Please copy it again.', { sign }));
}

/** Removes the key from a text: some servers repeat it in their errors. */
export function withoutKey(text: string, key: string): string {
  const trimmed = trimKey(key);
  return trimmed.length > 3 ? text.replaceAll(trimmed, () => '[key]') : text;
}
