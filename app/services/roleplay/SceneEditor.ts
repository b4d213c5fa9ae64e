/*
 * Holds the form for one roleplay scene: loads it together with the library, checks what the user
 * enters and writes the result to the database. One store carries the whole form, and the helpers
 * for pictures and for the description change it too. `open` starts the reading, which `saveScene`
 * waits for, and `close` cancels generation, lets a running save finish and then deletes pictures
 * that no scene was saved with. Changes are also kept as a draft until the scene has been stored.
 */
import { createStore } from 'zustand/vanilla';
import { t } from '../../i18n/translation.ts';
import { readLibrary } from '../characters/getAllCharacters.ts';
import { castProblem } from '../characters/safeguard/minors.ts';
import { deleteUnusedPictures } from '../characters/unusedPictures.ts';
import { Database } from '../database/Database.ts';
import type { ReferenceDocument } from '../database/DBReferenceService.ts';
import type { RoleplayScene, SceneCharacterInput } from '../database/RoleplaySceneTable.ts';
import { findFormModel } from '../imagegen/generateForForm.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { ask, tell, tellError } from '../utils/alerts.ts';
import { UnsavedDraft } from '../utils/UnsavedDraft.ts';
import { areObjectsEqual } from '../utils/values.ts';
import { splitIds } from './participants.ts';
import { ScenarioWriter } from './ScenarioWriter.ts';
import { SceneEditorPictures } from './SceneEditorPictures.ts';
import { initialState, type SceneEditorState } from './SceneEditorState.ts';
import { characterProblem, MIN_CHARACTERS, sceneDescriptionProblem, sceneNameProblem } from './sceneChecks.ts';
import { storePicture } from './scenePictures.ts';
import type { SceneCast } from './sceneSummary.ts';
import { draftOf, type UnsavedScene, unsavedSceneKey } from './unsavedScene.ts';

/** The part of the form that has an error. */
export type SceneProblem = 'name' | 'description' | 'characters';

interface Options {
  /** With the addresses of its pictures. A template becomes a new scene. */
  inputScene: RoleplayScene | null;
  /** Called when the scene has been saved, or couldn't be loaded. */
  onEnd: () => void;
}

const LIBRARY_MODE =
  'You are switching to characters mode. Roleplay scenes allow you to add characters from your character library.';
const BASIC_MODE =
  'You are switching to basic character mode. You can write a short name/description here without creating a separate character for them.';

/** Edits a new or stored scene. */
export class SceneEditor {
  readonly state;
  /**
   * Field initializers run before the constructor's body, when `state` isn't set yet. The two
   * helpers may therefore only keep the reference to the editor in their constructors, and not
   * read from it.
   */
  readonly pictures = new SceneEditorPictures(this);
  readonly writer = new ScenarioWriter(this);
  /** Aborted when the screen closes. Cancels generation. */
  readonly closing = new AbortController();
  private readonly scene: RoleplayScene | null;
  private readonly onEnd: () => void;
  private readonly unsaved: UnsavedDraft;
  /**
   * Resolves to whether the values were loaded. It is undefined before `open`, and then
   * `saveScene` stores nothing.
   */
  private reading: Promise<boolean> | undefined;
  private storing: Promise<void> | undefined;

  constructor(options: Options) {
    this.scene = options.inputScene;
    this.onEnd = options.onEnd;
    this.state = createStore<SceneEditorState>(() => initialState(this.scene));
    // A new scene has no id and uses 0, so all new scenes share one draft. Templates have ids of
    // their own, such as -1, and so have separate drafts.
    this.unsaved = new UnsavedDraft(unsavedSceneKey(this.scene?.id ?? 0));
  }

  /** Call `close` when the screen closes. */
  open(): Promise<boolean> {
    // Both outcomes resolve, so `saveScene` can await this without catching a load error a second
    // time. After a failure it becomes false only when the alert has been answered and `onEnd` was
    // called.
    this.reading = this.read().then(
      () => true,
      async (error) => {
        await ask('Error', 'Failed to load scene: {{error}}', [{ text: 'OK' }], { pieces: { error } });
        this.onEnd();
        return false;
      },
    );
    return this.reading;
  }

  async close(): Promise<void> {
    this.closing.abort();
    // A running save still has to mark its pictures as saved. Deleting earlier would remove files
    // that the stored scene is about to refer to. The error is ignored here because `saveScene`
    // reports it.
    await this.storing?.catch(() => {});
    await Promise.all([this.pictures.deleteUnsaved(), this.unsaved.flush()]);
  }

  /** Does nothing while another text or picture is being generated. Shows errors, unless the screen has closed. */
  async whileBusy(work: () => Promise<void>): Promise<void> {
    // No await lies between this test and setting the flag, so two calls can't both get through.
    if (this.state.getState().isBusy) return;
    this.state.setState({ isBusy: true });
    try {
      await work();
    } catch (error) {
      // Closing aborts the work, and the error that follows from this is of no use to the user.
      if (!this.closing.signal.aborted) tellError(error);
    } finally {
      this.state.setState({ isBusy: false });
    }
  }

  private async read(): Promise<void> {
    const { scene } = this;
    const database = await Database.getInstance();
    // The default makes `engine` null if the list of settings is empty. The state uses null for
    // "can't generate".
    const [[engine = null], { everybody, offered }, apps, documents, imageModel, basicCharacters] = await Promise.all([
      UserSettingsService.getInferenceSettings(),
      readLibrary(),
      UserSettingsService.getEnabledApps(),
      database.REFERENCES.getAllReferenceDocs(),
      findFormModel(),
      scene ? database.findRoleplaySceneCharactersBySceneId(scene.id) : [],
    ]);
    // Turns ids into objects and drops those that no longer exist: 'a' and 'x' with only 'a' known
    // give one participant. It searches `everybody` and not `offered`, so a participant who can't
    // be chosen anew still stays in the scene.
    const choose = (participantIds: readonly string[], documentIds: readonly number[]) => ({
      participants: participantIds.flatMap((id) => everybody.find((one) => one.id === id) ?? []),
      lorebooks: documents.filter(({ id }) => documentIds.includes(id)),
    });
    // The set drops repeated ids but keeps their order: 'a,b,a' becomes a and b.
    const players = [...new Set(splitIds(scene?.participants ?? null))];
    // The ids are stored as text, while `choose` compares them with numeric document ids.
    const attached = splitIds(scene?.attachedLorebookIds ?? null).map((id) => Number.parseInt(id, 10));
    this.state.setState((now) => ({
      engine,
      library: offered,
      hasReferences: apps.includes('ReferencesAppScreen'),
      imageModel,
      isLoaded: true,
      ...choose(players, attached),
      // The user may have added new ones meanwhile.
      basicCharacters: [...basicCharacters, ...now.basicCharacters],
    }));
    // Subscribed only after the loaded values are in place. Otherwise loading would count as a
    // change and save a draft over the one that is offered next.
    this.keepUnsaved();
    const left = await this.offerUnsaved();
    if (!left) return;
    const { participantIds, documentIds, ...texts } = left;
    // The draft holds ids for participants and documents, so they are looked up again, and those
    // deleted since the last visit drop out. The other fields replace the loaded ones directly.
    this.state.setState({ ...texts, ...choose(participantIds, documentIds) });
  }

  private keepUnsaved(): void {
    this.state.subscribe((now, before) => {
      const written = draftOf(now);
      // The store also reports changes such as `isBusy` or an error text. Comparing only the draft
      // part avoids saving for those.
      if (!areObjectsEqual(written, draftOf(before))) this.unsaved.save(() => written);
    });
  }

  /** Unsaved changes of the last visit, if the user wants to restore them. */
  private offerUnsaved(): Promise<UnsavedScene | null> {
    return this.unsaved.offerToRestore((json) => {
      const unsaved = JSON.parse(json);
      // A draft that equals the loaded values has nothing to restore, so it counts as none.
      return areObjectsEqual(unsaved, draftOf(this.state.getState())) ? null : unsaved;
    });
  }

  validateSceneName(name: string): boolean {
    const problem = sceneNameProblem(name);
    // The name is stored even if it has a problem, so the form keeps what the user typed beside
    // the error.
    this.state.setState({ name, nameError: problem && t(problem) });
    return !problem;
  }

  validateSceneDesc(description: string): boolean {
    const problem = sceneDescriptionProblem(description);
    this.state.setState({ description, descriptionError: problem && t(problem) });
    return !problem;
  }

  private validateCharacters(): boolean {
    const { basicMode, basicCharacters, participants } = this.state.getState();
    const characters = basicMode ? basicCharacters : participants;
    // The number of characters is tested first, and only for the current mode. The characters
    // themselves are looked at once there are enough of them.
    const problem =
      characters.length < MIN_CHARACTERS
        ? t('You must have at least 2 characters in the scene')
        : basicMode
          ? firstProblem(basicCharacters)
          : castProblem(participants);
    this.state.setState({ charactersError: problem || null });
    return !problem;
  }

  /** Switches without waiting until the alert is closed. */
  switchBasicMode(basicMode: boolean): void {
    tell('Switching Character Mode', basicMode ? BASIC_MODE : LIBRARY_MODE);
    // Only the flag changes. Both lists stay, so switching back brings the earlier characters
    // back.
    this.changeCast({ basicMode });
  }

  addCharacter(id: string): void {
    const { library, participants } = this.state.getState();
    const found = library.find((character) => character.id === id);
    if (found && !participants.includes(found)) this.changeCast({ participants: [...participants, found] });
  }

  removeCharacter(at: number): void {
    // `toSpliced` returns a new array and leaves the one in the state untouched, which the
    // comparison with the previous state in `keepUnsaved` relies on.
    this.changeCast({ participants: this.state.getState().participants.toSpliced(at, 1) });
  }

  addBasicCharacter(): void {
    const added = { id: 0, name: '', description: '' };
    this.changeCast({ basicCharacters: [...this.state.getState().basicCharacters, added] });
  }

  changeBasicCharacter(at: number, change: Partial<SceneCharacterInput>): void {
    const characters = this.state.getState().basicCharacters;
    this.changeCast({ basicCharacters: characters.map((one, index) => (index === at ? { ...one, ...change } : one)) });
  }

  removeBasicCharacter(at: number): void {
    this.changeCast({ basicCharacters: this.state.getState().basicCharacters.toSpliced(at, 1) });
  }

  /** Also removes the error, which may be corrected now. */
  private changeCast(change: Partial<SceneCast>): void {
    this.state.setState({ ...change, charactersError: null });
  }

  selectLorebook(document: ReferenceDocument): void {
    const { lorebooks } = this.state.getState();
    if (!lorebooks.some(({ id }) => id === document.id)) this.state.setState({ lorebooks: [...lorebooks, document] });
  }

  removeLorebook(at: number): void {
    this.state.setState(({ lorebooks }) => ({ lorebooks: lorebooks.toSpliced(at, 1) }));
  }

  /** Returns the part with the first error, if there is one. */
  async saveScene(): Promise<SceneProblem | undefined> {
    // A second tap while saving would otherwise insert a new scene twice.
    if (this.state.getState().isSaving) return undefined;
    this.state.setState({ isSaving: true });
    try {
      // Saving would overwrite values that weren't loaded.
      if (!(await this.reading)) return undefined;
      const { name, description } = this.state.getState();
      // Each check also writes its error into the state. The first failure ends the save, so an
      // invalid name leaves the other two parts unchecked.
      if (!this.validateSceneName(name)) return 'name';
      if (!this.validateSceneDesc(description)) return 'description';
      if (!this.validateCharacters()) return 'characters';
      // The draft is deleted only after the scene was stored, so a failed save keeps it. `storing`
      // covers both steps, and `close` waits for both.
      this.storing = this.store().then(() => this.unsaved.delete());
      await this.storing;
      this.onEnd();
    } catch (error) {
      tell('Error', 'Failed to save scene: {{error}}', { error });
    } finally {
      this.state.setState({ isSaving: false });
    }
    return undefined;
  }

  private async store(): Promise<void> {
    const { scene } = this;
    const state = this.state.getState();
    // `backgroundImage` comes from the original scene and not from the state, because the form has
    // no field for it.
    const [image, backgroundImage, chatBackgroundImage] = await Promise.all([
      storePicture(state.image, 'image'),
      storePicture(scene?.backgroundImage ?? null, 'backgroundImage'),
      storePicture(state.chatBackgroundImage, 'chatBackgroundImage'),
    ]);
    const values = {
      name: state.name,
      description: state.description,
      image,
      backgroundImage,
      chatBackgroundImage,
      participants: state.participants.map(({ id }) => id).join(','),
      interactivity: scene?.interactivity ?? null,
      attachedLorebookIds: state.lorebooks.map(({ id }) => id).join(','),
      basicMode: state.basicMode,
    };
    const characters = [...state.basicCharacters];
    const database = await Database.getInstance();
    // Has to be read before the update, which replaces the paths of the old pictures that are
    // cleaned up below.
    const before = scene && scene.id > 0 ? await database.findRoleplaySceneById(scene.id) : null;
    // Only ids above 0 belong to stored scenes. A template such as -1, or no scene at all, leads
    // to an insert.
    if (scene && scene.id > 0) await database.updateRoleplayScene({ ...values, id: scene.id }, characters);
    else await database.insertRoleplayScene(values, characters);
    // Done as soon as the scene is stored, so `close` can't delete these files. `backgroundImage`
    // is missing because `SceneEditorPictures` never adds it to its unsaved files.
    this.pictures.markAsSaved([image, chatBackgroundImage]);
    // The scene is already stored at this point, so a failed cleanup is only logged and doesn't
    // count as a failed save.
    await deleteUnusedPictures([before?.image, before?.backgroundImage, before?.chatBackgroundImage]).catch(
      console.error,
    );
  }
}

/**
 * Returns the first problem in list order. Each character is checked together with the whole list,
 * so `characterProblem` can compare it with the others.
 */
function firstProblem(characters: readonly SceneCharacterInput[]): string | undefined {
  for (const character of characters) {
    const problem = characterProblem(character, characters);
    if (problem) return problem;
  }
  return undefined;
}
