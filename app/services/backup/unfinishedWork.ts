import type { FileEntry } from '../../../phone/ports/files.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { PICKED_FILES } from '../../config/folders.ts';
import { CHARACTERS } from '../../models/characters/CHARACTERS.ts';
import { DEFAULT_QUICK_ACTIONS } from '../../models/quickActions.ts';
import { findAgentIds, SHARED_UNSAVED_AGENT, unsavedAgentKey } from '../agents/agentFiles.ts';
import { unsavedKey } from '../characters/editor/unsavedCharacter.ts';
import { CAMPAIGN_GAME } from '../chat/campaign/keptCampaign.ts';
import { chatImageAddress } from '../chat/session/chatImages.ts';
import { ASSISTANT_DRAFT, DRAFT_FILE, DRAFT_IMAGE, draftKeys, SENT_FILE } from '../chat/turns/Draft.ts';
import { DRAFTS_MOVED } from '../chat/turns/moveSharedDrafts.ts';
import { Database } from '../database/Database.ts';
import { unfinishedClusterKey } from '../memory/unfinishedCluster.ts';
import { NEW_ACTION, unsavedPromptKey } from '../quickprompts/unsavedPrompt.ts';
import { sceneKey } from '../roleplay/sceneKey.ts';
import { TEMPLATE_SCENES } from '../roleplay/TEMPLATE_SCENES.ts';
import { unsavedSceneKey } from '../roleplay/unsavedScene.ts';
import { getFilenameWithExtFromPath } from '../utils/paths.ts';

const FORMS = [
  DRAFTS_MOVED,
  'chess-game',
  CAMPAIGN_GAME,
  'translator_text',
  'transcript',
  'saved_cc_data',
  'unsaved_profile',
  'unsaved_python_script',
  // Of earlier versions.
  'unsaved_quick_prompt',
  SHARED_UNSAVED_AGENT,
  unsavedKey(0),
  unfinishedClusterKey(null),
  ...[NEW_ACTION, ...DEFAULT_QUICK_ACTIONS].map(unsavedPromptKey),
  ...[0, ...TEMPLATE_SCENES.map(({ id }) => id)].map(unsavedSceneKey),
];
const FORM_KEY = /^(saved_cc_data$|unsaved_)/;
const FILE_PATH = /^(file:\/\/)?\/(documents|caches(?!\/picked\/)|temporary)\//;

/**
 * Keys of all texts that the user hasn't sent or saved yet. A restore replaces them all, or a draft could appear at another
 * character, scene or chat that has the same id.
 */
export async function keysOfUnfinishedWork(): Promise<string[]> {
  const database = await Database.getInstance();
  const [own, scenes, chats, memories, prompts, agents] = await Promise.all([
    database.CHARACTERS.getAllUserCharacters(),
    database.getAllRoleplayScenes(),
    database.getSessionIds(),
    database.MEMORY.findOwners(),
    database.getAllQuickActions(),
    findAgentIds(),
  ]);
  const characterIds = [...CHARACTERS.map(({ id }) => id), ...own.map(({ id }) => `custom-${id}`)];
  return [
    ...FORMS,
    ...prompts.map(unsavedPromptKey),
    ...agents.map(unsavedAgentKey),
    ...characterIds.map((id) => unfinishedClusterKey(id)),
    ...memories.map(({ id, characterId }) => unfinishedClusterKey(characterId, id)),
    ...[ASSISTANT_DRAFT, ...chats].flatMap(draftKeys),
    ...own.map(({ id }) => unsavedKey(id)),
    ...scenes.flatMap(({ id }) => [...draftKeys(sceneKey(id)), unsavedSceneKey(id)]),
    ...characterIds.flatMap(draftKeys),
  ];
}

/** Folders of picked and generated files that forms name. */
export async function findPickedForForms(): Promise<FileEntry[]> {
  const keys = (await keysOfUnfinishedWork()).filter((key) => FORM_KEY.test(key));
  const texts = Object.values(await phone.store.getMany(keys)).join();
  return (await phone.files.exists(PICKED_FILES))
    ? (await phone.files.list(PICKED_FILES)).filter(({ path, isFolder }) => isFolder && texts.includes(path))
    : [];
}

/**
 * Removes file paths from a backup's unfinished work, except for pictures of chats and what was picked for forms. Undefined
 * if the text is damaged.
 */
export function withoutFiles(key: string, text: string): string | undefined {
  if (key.startsWith(DRAFT_IMAGE))
    return text === chatImageAddress(getFilenameWithExtFromPath(text)) ? text : undefined;
  if (key.startsWith(SENT_FILE) || key.startsWith(DRAFT_FILE)) return undefined;
  if (!FORM_KEY.test(key)) return text;
  try {
    return JSON.stringify(JSON.parse(text, dropFile));
  } catch {
    return undefined;
  }
}

/** Also drops objects that are empty without their file. */
function dropFile(_name: string, value: unknown): unknown {
  const isEmpty = typeof value === 'object' && value !== null && !Array.isArray(value) && !Object.keys(value).length;
  return isEmpty || (typeof value === 'string' && FILE_PATH.test(value)) ? undefined : value;
}
