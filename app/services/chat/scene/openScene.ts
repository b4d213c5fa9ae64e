import { splitIds } from '../../roleplay/participants.ts';
import { findWallpaper } from '../../settings/findWallpaper.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import type { Draft } from '../turns/Draft.ts';
import { PAGE_SIZE } from '../turns/olderMessages.ts';
import { type ChatPreferences, hasOwnLook, readPreferences } from '../turns/preferences.ts';
import type { SceneCore } from './SceneCore.ts';

/** Shows what is stored of the chat, then writes the row by which it is listed and makes the scene's documents ready. */
export async function openScene(core: SceneCore, draft: Draft): Promise<void> {
  const { roleplayId, sessionId, sceneName, sceneDesc } = core.params;
  const database = await core.database();
  const [group, page, unsent] = await Promise.all([
    database.findChatHistoryGroupBySessionId(sessionId),
    database.findChatHistoryBySessionId(sessionId, 0, null, PAGE_SIZE),
    draft.read(),
  ]);
  const name = group?.name || sceneName;
  core.set({
    chatName: name,
    inputText: unsent.text,
    entries: page.map((entry) => core.toMessage(entry)).reverse(),
    hasOlder: page.length === PAGE_SIZE,
  });
  const [scene, preferences, [engine]] = await Promise.all([
    database.findRoleplaySceneById(roleplayId),
    readPreferences(),
    UserSettingsService.getInferenceSettings(),
  ]);
  applyPreferences(core, preferences);
  if (!scene) throw new Error(`Roleplay id ${roleplayId} not found`);
  if (hasOwnLook(preferences)) showWallpaper(core);
  await database.insertOrUpdateChatHistoryGroup({
    sessionId,
    name,
    displayPrompt: null,
    characterId: null,
    overrideGreeting: null,
    overrideScene: sceneDesc,
    created: Date.now(),
    roleplayId,
    metaData: JSON.stringify({ modelPath: engine.modelPath }),
  });
  const documentIds = splitIds(scene.attachedLorebookIds).map((id) => Number.parseInt(id, 10));
  if (documentIds.length) await core.helpers.makeReferences(documentIds);
}

export function applyPreferences(core: SceneCore, { settings, enterKeySends }: ChatPreferences): void {
  core.haptics = settings[UserSettingKey.CHAT_HAPTICS];
  core.set({ keepScrollAtBottom: settings[UserSettingKey.KEEP_CHAT_SCROLL_AT_BOTTOM], enterKeySends });
}

function showWallpaper(core: SceneCore): void {
  findWallpaper().then(
    (address) => {
      if (address) core.set(address.endsWith('.mp4') ? { backgroundVideo: address } : { background: address });
    },
    (error) => console.warn('The wallpaper was not found:', error),
  );
}
