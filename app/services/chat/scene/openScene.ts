import { readMetaData } from '../../history/DrawerEntry.ts';
import { splitIds } from '../../roleplay/participants.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import type { Draft } from '../turns/Draft.ts';
import { PAGE_SIZE } from '../turns/olderMessages.ts';
import { applyHabits, readPreferences, showWallpaper } from '../turns/preferences.ts';
import type { SceneCore } from './SceneCore.ts';

/** Shows what is stored of the chat, then writes the row by which it is listed and makes the scene's documents ready. */
export async function openScene(core: SceneCore, draft: Draft): Promise<void> {
  const { roleplayId, sessionId, sceneName, sceneDesc, participants } = core.params;
  const database = await core.database();
  const [group, page, unsent] = await Promise.all([
    database.findChatHistoryGroupBySessionId(sessionId),
    database.findChatHistoryBySessionId(sessionId, 0, null, PAGE_SIZE),
    draft.read(),
  ]);
  const name = group?.name || sceneName;
  const names = {
    ...readMetaData(group?.metaData ?? null),
    ...Object.fromEntries(participants.map(({ id, charCard }) => [id, charCard.data.name])),
  };
  core.set({
    chatName: name,
    names,
    inputText: unsent.text,
    entries: page.map((entry) => core.toMessage(entry)).reverse(),
    hasOlder: page.length === PAGE_SIZE,
  });
  const [scene, preferences, [engine]] = await Promise.all([
    database.findRoleplaySceneById(roleplayId),
    readPreferences(),
    UserSettingsService.getInferenceSettings(),
  ]);
  applyHabits(core, preferences);
  if (!scene) throw new Error(`Roleplay id ${roleplayId} not found`);
  showWallpaper(preferences, (address) =>
    core.set(address.endsWith('.mp4') ? { backgroundVideo: address } : { background: address }),
  );
  await database.insertOrUpdateChatHistoryGroup({
    sessionId,
    name,
    displayPrompt: null,
    characterId: null,
    overrideGreeting: null,
    overrideScene: sceneDesc,
    created: Date.now(),
    roleplayId,
    // Lines of those who leave the scene stay, and say only an id.
    metaData: JSON.stringify({ ...names, modelPath: engine.modelPath }),
  });
  const documentIds = splitIds(scene.attachedLorebookIds).map((id) => Number.parseInt(id, 10));
  if (documentIds.length) await core.helpers.makeReferences(documentIds);
}
