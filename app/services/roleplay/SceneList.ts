/*
 * Keeps the list of templates and of the user's own scenes, with the open tab and the selected
 * scene, and deletes scenes or prepares chats with them. `load` reads everything again and fills
 * the store; starting a chat uses the characters from the last `load`. One `selectedId` serves
 * both tabs, because templates have negative ids and stored scenes positive ones.
 */
import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { EVENT_REFRESH_CHAT_HISTORY } from '../../config/channels.ts';
import { PROMPT_CACHE_LOCAL_FILE_PATH_BASE } from '../../config/folders.ts';
import type { Character } from '../../models/characters/Character.ts';
import { readLibrary } from '../characters/getAllCharacters.ts';
import { deleteUnusedPictures } from '../characters/unusedPictures.ts';
import { findEngineProblem } from '../chat/scene/sceneEngine.ts';
import { draftKeys } from '../chat/turns/Draft.ts';
import { Database } from '../database/Database.ts';
import type { RoleplayScene } from '../database/RoleplaySceneTable.ts';
import { deviceEvents } from '../deviceEvents.ts';
import { deleteChat } from '../history/storedChats.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { isConfirmed, tell, tellError } from '../utils/alerts.ts';
import { type GroupChatScreenParams, openSceneChat } from './openSceneChat.ts';
import { hasHiddenParticipant, splitIds } from './participants.ts';
import { sceneKey } from './sceneKey.ts';
import { DEFAULT_BACKGROUND, pictureAddress } from './scenePictures.ts';
import { TEMPLATE_SCENES } from './TEMPLATE_SCENES.ts';
import { unsavedSceneKey } from './unsavedScene.ts';

export type SceneTab = 'templates' | 'mine';

export interface ListedScene extends RoleplayScene {
  /**
   * Counted in `load`: the scene's own characters in basic mode, otherwise the participants that
   * still exist.
   */
  numChars: number;
}

interface SceneListState {
  tab: SceneTab;
  /** The user's own scenes, as they are stored, without those of hidden adult characters. */
  scenes: readonly ListedScene[];
  selectedId: number;
  /** All characters. Scenes can also have preset characters that are hidden. */
  characters: readonly Character[];
  /** The current engine doesn't support scenes. */
  needsModel: boolean;
}

/**
 * Has to match the id of the first entry in `TEMPLATE_SCENES`.
 */
const FIRST_TEMPLATE = -1;
/**
 * The largest number that is refused: 0 and 1 are too few, 2 is enough.
 */
const TOO_FEW = 1;

/** The templates and the user's scenes. */
export class SceneList {
  readonly state = createStore<SceneListState>(() => ({
    tab: 'templates',
    scenes: [],
    selectedId: FIRST_TEMPLATE,
    characters: [],
    needsModel: false,
  }));

  /** Called whenever the screen is shown. */
  async load(): Promise<void> {
    try {
      const database = await Database.getInstance();
      const [stored, own, library, [engine]] = await Promise.all([
        database.getAllRoleplayScenes(),
        database.getAllRoleplaySceneCharacters(),
        readLibrary(),
        UserSettingsService.getInferenceSettings(),
      ]);
      const characters = library.everybody;
      // Filtered before anything is counted or selected, so a scene with a hidden participant
      // can't open the 'mine' tab either.
      const scenes = stored.filter((scene) => !hasHiddenParticipant(scene, library));
      const countOwn = ({ id }: RoleplayScene) => own.filter(({ roleplaySceneId }) => roleplaySceneId === id).length;
      // Ignores deleted characters.
      const isKnown = (id: string) => characters.some((character) => character.id === id);
      // With participants 'a,b,c' of whom c was deleted, `numChars` is 2 and the scene can still
      // start. If b is deleted as well, it is 1 and `startRoleplay` refuses.
      const listed = scenes.map((scene) => ({
        ...scene,
        numChars: scene.basicMode ? countOwn(scene) : splitIds(scene.participants).filter(isKnown).length,
      }));
      this.state.setState({ scenes: listed, characters, needsModel: findEngineProblem(engine) !== undefined });
      // `openTab` takes the first scene from the state, so the state has to be set before. Each
      // load with visible scenes thus also moves the selection back to the first one.
      if (scenes.length) this.openTab('mine');
    } catch (error) {
      console.error('The scenes were not read:', error);
    }
  }

  openTab(tab: SceneTab): void {
    const [first] = this.state.getState().scenes;
    // Without own scenes the id is 0, which matches neither a stored scene nor a template.
    this.state.setState({ tab, selectedId: tab === 'templates' ? FIRST_TEMPLATE : (first?.id ?? 0) });
  }

  select(selectedId: number): void {
    this.state.setState({ selectedId });
  }

  async deleteRoleplayScene(id: number): Promise<void> {
    const question = 'Are you sure you want to delete this scene? Its chats will be deleted, too.';
    if (!(await isConfirmed('Delete scene', question, { text: 'Delete', style: 'destructive' }))) return;
    try {
      const database = await Database.getInstance();
      // Read first, because the paths of its pictures are needed after the row is gone.
      const scene = await database.findRoleplaySceneById(id);
      // The chats go one after another and before the scene. If one fails, the scene is still
      // there and the user can delete it again.
      for (const sessionId of await database.getSessionIds({ roleplayId: id })) await deleteChat(sessionId, []);
      // At once: the page may be closed at any moment.
      await Promise.all([
        ...[...draftKeys(sceneKey(id)), unsavedSceneKey(id)].map((key) => phone.store.remove(key)),
        phone.files.delete(`${PROMPT_CACHE_LOCAL_FILE_PATH_BASE}/${sceneKey(id)}`),
        database.deleteRoleplaySceneById(id),
      ]);
      // Comes after the row was deleted, so this scene no longer refers to the pictures.
      await deleteUnusedPictures([scene?.image, scene?.backgroundImage, scene?.chatBackgroundImage]);
      this.state.setState(({ scenes }) => ({ scenes: scenes.filter((scene) => scene.id !== id) }));
      // Also closes its open chats.
      deviceEvents.emit(EVENT_REFRESH_CHAT_HISTORY, undefined);
    } catch (error) {
      tellError(error);
    }
  }

  /** Parameters for a new chat of the scene; undefined if it can't start. */
  async startRoleplay(scene: ListedScene): Promise<GroupChatScreenParams | undefined> {
    // `numChars` leaves out deleted characters, so a scene that was saved with enough participants
    // can fail here later. Basic scenes aren't counted at this point.
    if (!scene.basicMode && scene.numChars <= TOO_FEW) {
      tell('Error', 'A scene must contain at least 2 characters to start.');
      return undefined;
    }
    try {
      // Awaited here, so that a rejection reaches the catch below and becomes an alert with
      // undefined as the result.
      return await openSceneChat(scene, this.state.getState().characters);
    } catch (error) {
      tellError(error);
      return undefined;
    }
  }
}

/** The chat background of the selected scene. */
export function findBackground({ scenes, selectedId }: SceneListState): string {
  // Own scenes are searched first, then templates: -2 gives the background of 'The Light'. An id
  // found in neither, such as 0, falls back to the first template, so there is always a background
  // to show.
  const own = scenes.find(({ id }) => id === selectedId);
  if (own) return pictureAddress(own.chatBackgroundImage) ?? DEFAULT_BACKGROUND;
  const template = TEMPLATE_SCENES.find(({ id }) => id === selectedId) ?? TEMPLATE_SCENES[0];
  return template?.chatBackgroundImage ?? DEFAULT_BACKGROUND;
}
