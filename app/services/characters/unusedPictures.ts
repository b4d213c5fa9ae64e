import { phone } from '../../../phone/ports/phone.ts';
import { DOCUMENTS, USER_CHARACTER_LOCAL_FILE_FOLDER } from '../../config/folders.ts';
import { Database } from '../database/Database.ts';
import { unsavedKey } from './editor/unsavedCharacter.ts';

const FOLDER = `${DOCUMENTS}/${USER_CHARACTER_LOCAL_FILE_FOLDER}`;

/** Names of pictures and animations. Expressions have other names, and are deleted with their character. */
const OWN_NAME = /^(@sc_)?[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}/;
/** Newer files may belong to a character that is not saved yet. */
const DAY = 24 * 3_600_000;

/** Deletes those of the stored pictures that are no longer used. Takes paths as they are in the database. */
export async function deleteUnusedPictures(stored: readonly (string | null | undefined)[]): Promise<void> {
  const names = stored.flatMap((path) => path?.replace(`${USER_CHARACTER_LOCAL_FILE_FOLDER}/`, '') || []);
  if (!names.length) return;
  const references = await readReferences();
  for (const name of new Set(names)) {
    if (/[\\/\0]|^\.+$/.test(name) || references.includes(name)) continue;
    const file = await phone.files.stat(`${FOLDER}/${name}`).catch(() => undefined);
    if (file?.isFile) await phone.files.delete(`${FOLDER}/${name}`);
  }
}

/** Deletes unused pictures of earlier sessions. */
export async function deleteOrphanedPictures(): Promise<void> {
  const files = await phone.files.list(FOLDER);
  const left = files.filter(({ name, modified }) => OWN_NAME.test(name) && modified < Date.now() - DAY);
  await deleteUnusedPictures(left.map(({ name }) => name));
}

/** All texts that may contain the name of such a file. */
async function readReferences(): Promise<string> {
  const database = await Database.getInstance();
  const [characters, scenes, notices] = await Promise.all([
    database.CHARACTERS.getAllUserCharacters(),
    database.getAllRoleplayScenes(),
    phone.notices.scheduled(),
  ]);
  const drafts = await phone.store.getMany([0, ...characters.map(({ id }) => id)].map(unsavedKey));
  return [
    ...characters.map(({ chatAnimatedBackgroundImage }) => chatAnimatedBackgroundImage),
    ...[...characters, ...scenes].flatMap((row) => [row.image, row.backgroundImage, row.chatBackgroundImage]),
    ...Object.values(drafts),
    JSON.stringify(notices),
  ].join('\n');
}
