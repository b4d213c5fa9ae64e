import { phone } from '../../../../phone/ports/phone.ts';
import { areObjectsEqual } from '../../utils/values.ts';
import type { CharacterValues } from './CharacterEditorState.ts';

export interface UnsavedCharacter extends Partial<CharacterValues> {
  /** Finds a new character again after a crash. See `saveCharacter`. */
  mark?: string;
}

/** Key for the unsaved changes of a character. */
export const unsavedKey = (characterId: number) => `unsaved_character_${characterId}`;

/** Unsaved changes of the last visit; null if they equal the `shown` values. Skips pictures that no longer exist. */
export async function readUnsaved(json: string, shown: CharacterValues): Promise<UnsavedCharacter | null> {
  const saved: UnsavedCharacter = JSON.parse(json);
  const [values, expressions] = await Promise.all([
    withoutMissingFiles(saved),
    withoutMissingFiles(saved.expressions ?? {}),
  ]);
  const together = { ...shown, ...values, expressions: { ...shown.expressions, ...expressions } };
  return areObjectsEqual(together, shown) ? null : { ...values, expressions };
}

async function withoutMissingFiles<Values extends object>(values: Values): Promise<Partial<Values>> {
  const entries = Object.entries(values);
  const exists = await Promise.all(entries.map(([, value]) => fileExists(value)));
  return Object.fromEntries(entries.filter((_, index) => exists[index])) as Partial<Values>;
}

async function fileExists(value: { uri?: unknown } | null): Promise<boolean> {
  const uri = value?.uri;
  return typeof uri !== 'string' || !uri.startsWith('file://') || phone.files.exists(uri);
}
