import { t } from '../../../i18n/translation.ts';
import { readMetaData } from '../../history/DrawerEntry.ts';
import { splitIds } from '../../roleplay/participants.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { shownAddress } from '../../utils/paths.ts';
import { isVideo } from '../../utils/pickedImages.ts';
import { PAGE_SIZE } from '../turns/olderMessages.ts';
import { applyCommonPreferences, readPreferences, showWallpaper } from '../turns/preferences.ts';
import type { SceneCore } from './SceneCore.ts';
import { NARRATOR_PARTICIPANT } from './script.ts';

/** Shows the stored chat, and loads the scene's documents. */
export async function openScene(core: SceneCore): Promise<void> {
  const { draft, params } = core;
  const { roleplayId, sessionId, sceneName, sceneDesc, participants } = params;
  const database = await core.database();
  await draft.untilOthersClosed();
  const [group, page] = await Promise.all([
    database.findChatHistoryGroupBySessionId(sessionId),
    database.findChatHistoryBySessionId(sessionId, 0, null, PAGE_SIZE),
  ]);
  await draft.open(page.length > 0);
  const names = {
    ...readMetaData(group?.metaData ?? null),
    ...Object.fromEntries(participants.map(({ id, charCard }) => [id, charCard.data.name])),
  };
  core.set({
    chatName: group?.name || sceneName,
    sceneDesc: (page.length ? group?.overrideScene : null) ?? sceneDesc,
    names,
    inputText: draft.show(core.state.inputText).text,
    speakerId: participants.find(({ id }) => id === draft.speaker)?.id ?? NARRATOR_PARTICIPANT.id,
    entries: page.map((entry) => core.toMessage(entry)).reverse(),
    hasOlder: page.length === PAGE_SIZE,
  });
  const [scene, preferences] = await Promise.all([database.findRoleplaySceneById(roleplayId), readPreferences()]);
  applyCommonPreferences(core, preferences);
  if (!scene) throw new Error(t('Roleplay id {{id}} not found', { id: roleplayId }));
  showWallpaper(preferences, (address) =>
    core.set(isVideo(address) ? { backgroundVideo: address } : { background: address }),
  );
  if (core.state.entries.length) await storeScene(core);
  const documentIds = splitIds(scene.attachedLorebookIds).map((id) => Number.parseInt(id, 10));
  if (documentIds.length) await core.helpers.makeReferences(documentIds);
}

/** Writes the row by which the chat is listed. Called for the first line. */
export async function storeScene(core: SceneCore): Promise<void> {
  const { roleplayId, sessionId } = core.params;
  const { chatName, names, sceneDesc } = core.state;
  const [database, [engine]] = await Promise.all([core.database(), UserSettingsService.getInferenceSettings()]);
  await database.insertOrUpdateChatHistoryGroup({
    sessionId,
    name: chatName,
    displayPrompt: null,
    characterId: null,
    overrideGreeting: null,
    overrideScene: sceneDesc,
    created: Date.now(),
    roleplayId,
    // A line contains only the speaker's id, who may leave the scene later.
    metaData: JSON.stringify({ ...names, modelPath: shownAddress(engine.modelPath) }),
  });
}
