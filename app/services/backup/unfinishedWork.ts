import { CHARACTERS } from '../../models/characters/CHARACTERS.ts';
import { unsavedKey } from '../characters/editor/unsavedCharacter.ts';
import { chatImageAddress } from '../chat/session/chatImages.ts';
import { DRAFT_IMAGE, draftKeys, SENT_FILE } from '../chat/turns/Draft.ts';
import { Database } from '../database/Database.ts';
import { unfinishedClusterKey } from '../memory/unfinishedCluster.ts';
import { sceneKey } from '../roleplay/sceneKey.ts';
import { TEMPLATE_SCENES } from '../roleplay/TEMPLATE_SCENES.ts';
import { unsavedSceneKey } from '../roleplay/unsavedScene.ts';
import { getFilenameWithExtFromPath } from '../utils/paths.ts';

const FORMS = [
  'saved_cc_data',
  'unsaved_profile',
  'unsaved_quick_prompt',
  'unsaved_python_script',
  'unsaved_agent',
  unsavedKey(0),
  unfinishedClusterKey(null),
  ...[0, ...TEMPLATE_SCENES.map(({ id }) => id)].map(unsavedSceneKey),
];
const FORM = /^(saved_cc_data$|unsaved_)/;
const FILE = /^(file:\/\/)?\/(documents|caches|temporary)\//;

/**
 * Where words wait that the user hasn't sent or saved yet. Of all characters that there are: what was written for one
 * must not end up with whoever has the same id after a restore.
 */
export async function keysOfUnfinishedWork(): Promise<string[]> {
  const database = await Database.getInstance();
  const [own, scenes] = await Promise.all([
    database.CHARACTERS.getAllUserCharacters(),
    database.getAllRoleplayScenes(),
  ]);
  const characterIds = [...CHARACTERS.map(({ id }) => id), ...own.map(({ id }) => `custom-${id}`)];
  return [
    ...FORMS,
    ...own.map(({ id }) => unsavedKey(id)),
    ...scenes.flatMap(({ id }) => [...draftKeys(sceneKey(id)), unsavedSceneKey(id)]),
    ...characterIds.flatMap((id) => [...draftKeys(id), unfinishedClusterKey(id)]),
  ];
}

/** As an archive may bring it back: it names no files but pictures of the chats. Nothing for what can't be read. */
export function withoutFiles(key: string, text: string): string | undefined {
  if (key.startsWith(DRAFT_IMAGE))
    return text === chatImageAddress(getFilenameWithExtFromPath(text)) ? text : undefined;
  if (key.startsWith(SENT_FILE)) return undefined;
  if (!FORM.test(key)) return text;
  try {
    return JSON.stringify(JSON.parse(text, dropFile));
  } catch {
    return undefined;
  }
}

/** With the record that held nothing else. */
function dropFile(_name: string, value: unknown): unknown {
  const isEmpty = typeof value === 'object' && value !== null && !Array.isArray(value) && !Object.keys(value).length;
  return isEmpty || (typeof value === 'string' && FILE.test(value)) ? undefined : value;
}
