import { phone } from '../../../../phone/ports/phone.ts';
import { areObjectsEqual } from '../../utils/values.ts';
import type { CharacterValues } from './CharacterEditorState.ts';

export interface UnsavedCharacter extends Partial<CharacterValues> {
  /** Set while a new character is being stored: finds it, should the rest be cut off. */
  mark?: string;
}

/** Where the changes to a character wait until it is saved. */
export const unsavedKey = (characterId: number) => `unsaved_character_${characterId}`;

/** What an earlier visit has left; null when all of it is `shown`. Picked pictures may be gone by now. */
export async function readUnsaved(json: string, shown: CharacterValues): Promise<UnsavedCharacter | null> {
  const saved: UnsavedCharacter = JSON.parse(json);
  const [values, expressions] = await Promise.all([withoutLost(saved), withoutLost(saved.expressions ?? {})]);
  const together = { ...shown, ...values, expressions: { ...shown.expressions, ...expressions } };
  return areObjectsEqual(together, shown) ? null : { ...values, expressions };
}

async function withoutLost<Values extends object>(values: Values): Promise<Partial<Values>> {
  const entries = Object.entries(values);
  const isThere = await Promise.all(entries.map(([, value]) => isStillThere(value)));
  return Object.fromEntries(entries.filter((_, index) => isThere[index])) as Partial<Values>;
}

async function isStillThere(value: { uri?: unknown } | null): Promise<boolean> {
  const uri = value?.uri;
  return typeof uri !== 'string' || !uri.startsWith('file://') || phone.files.exists(uri);
}
