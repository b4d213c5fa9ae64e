import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { readLibrary } from '../characters/getAllCharacters.ts';
import { castProblem } from '../characters/safeguard/minors.ts';
import { deleteUnusedPictures } from '../characters/unusedPictures.ts';
import { Database } from '../database/Database.ts';
import type { ReferenceDocument } from '../database/DBReferenceService.ts';
import type { RoleplayScene, SceneCharacterInput } from '../database/RoleplaySceneTable.ts';
import { findDefaultModel } from '../imagegen/paintForForm.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { tell, tellError } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { UnfinishedWork } from '../utils/UnfinishedWork.ts';
import { areObjectsEqual } from '../utils/values.ts';
import { PictureMaker } from './PictureMaker.ts';
import { splitIds } from './participants.ts';
import { ScenarioWriter } from './ScenarioWriter.ts';
import { beginOf, type SceneEditorState } from './SceneEditorState.ts';
import { characterProblem, FEWEST_CHARACTERS, sceneDescriptionProblem, sceneNameProblem } from './sceneChecks.ts';
import { storePicture } from './scenePictures.ts';
import type { SceneCast } from './sceneSummary.ts';
import { type UnsavedScene, unsavedSceneKey, writtenOf } from './unsavedScene.ts';

/** Where the form has something wrong. */
export type SceneProblem = 'name' | 'description' | 'characters';

interface Options {
  /** As screens hold it; a template becomes a new scene. */
  inputScene: RoleplayScene | null;
  translate?: (text: string) => string;
  /** The editor's work is done: the scene is stored, or can't be read. */
  onEnd: () => void;
}

const LIBRARY_MODE =
  'You are switching to characters mode. Roleplay scenes allow you to add characters from your character library.';
const BASIC_MODE =
  'You are switching to basic character mode. You can write a short name/description here without creating a separate character for them.';

/** One scene being written, and all that can be done with it. */
export class SceneEditor {
  readonly state;
  readonly pictures = new PictureMaker(this);
  readonly writer = new ScenarioWriter(this);
  /** Ends what is still being made when the screen goes. */
  readonly closing = new AbortController();
  private readonly scene: RoleplayScene | null;
  private readonly onEnd: () => void;
  private readonly unsaved: UnfinishedWork;
  private reading: Promise<boolean> | undefined;
  private storing: Promise<void> | undefined;

  constructor(private readonly options: Options) {
    this.scene = options.inputScene;
    this.onEnd = options.onEnd;
    this.state = createStore<SceneEditorState>(() => beginOf(this.scene));
    this.unsaved = new UnfinishedWork(unsavedSceneKey(this.scene?.id ?? 0));
  }

  t(text: string): string {
    return this.options.translate?.(text) ?? text;
  }

  /** Call `close` when the screen goes away. */
  open(): Promise<boolean> {
    this.reading = this.read().then(
      () => true,
      async (error) => {
        await phone.alerts.show(this.t('Error'), `Failed to load scene: ${messageOf(error)}`, [{ text: 'OK' }]);
        this.onEnd();
        return false;
      },
    );
    return this.reading;
  }

  async close(): Promise<void> {
    this.closing.abort();
    await this.storing?.catch(() => {});
    await Promise.all([this.pictures.tidy(), this.unsaved.flush()]);
  }

  /** One thing at a time is made for the scene. The user is told when it fails, unless he has left. */
  async whileBusy(work: () => Promise<void>): Promise<void> {
    if (this.state.getState().isBusy) return;
    this.state.setState({ isBusy: true });
    try {
      await work();
    } catch (error) {
      if (!this.closing.signal.aborted) tellError(error, (text) => this.t(text));
    } finally {
      this.state.setState({ isBusy: false });
    }
  }

  private async read(): Promise<void> {
    const { scene } = this;
    const database = await Database.getInstance();
    const [[engine = null], { everybody, offered }, apps, documents, imageModel, basicCharacters] = await Promise.all([
      UserSettingsService.getInferenceSettings(),
      readLibrary(),
      UserSettingsService.getEnabledApps(),
      database.REFERENCES.getAllReferenceDocs(),
      findDefaultModel(),
      scene ? database.findRoleplaySceneCharactersBySceneId(scene.id) : [],
    ]);
    const choose = (participantIds: readonly string[], documentIds: readonly number[]) => ({
      participants: participantIds.flatMap((id) => everybody.find((one) => one.id === id) ?? []),
      lorebooks: documents.filter(({ id }) => documentIds.includes(id)),
    });
    const players = [...new Set(splitIds(scene?.participants ?? null))];
    const attached = splitIds(scene?.attachedLorebookIds ?? null).map((id) => Number.parseInt(id, 10));
    this.state.setState((now) => ({
      engine,
      library: offered,
      hasReferences: apps.includes('ReferencesAppScreen'),
      imageModel,
      ...choose(players, attached),
      // The user may have begun with new ones.
      basicCharacters: [...basicCharacters, ...now.basicCharacters],
    }));
    this.keepUnsaved();
    const left = await this.offerUnsaved();
    if (!left) return;
    const { participantIds, documentIds, ...texts } = left;
    this.state.setState({ ...texts, ...choose(participantIds, documentIds) });
  }

  private keepUnsaved(): void {
    this.state.subscribe((now, before) => {
      const written = writtenOf(now);
      if (!areObjectsEqual(written, writtenOf(before))) this.unsaved.keep(() => written);
    });
  }

  /** What the last visit has left. */
  private offerUnsaved(): Promise<UnsavedScene | null> {
    return this.unsaved.offer((json) => {
      const unsaved = JSON.parse(json);
      return areObjectsEqual(unsaved, writtenOf(this.state.getState())) ? null : unsaved;
    });
  }

  validateSceneName(name: string): boolean {
    const problem = sceneNameProblem(name);
    this.state.setState({ name, nameError: problem && this.t(problem) });
    return !problem;
  }

  validateSceneDesc(description: string): boolean {
    const problem = sceneDescriptionProblem(description);
    this.state.setState({ description, descriptionError: problem && this.t(problem) });
    return !problem;
  }

  private validateCharacters(): boolean {
    const { basicMode, basicCharacters, participants } = this.state.getState();
    const characters = basicMode ? basicCharacters : participants;
    const problem =
      characters.length < FEWEST_CHARACTERS
        ? this.t('You must have at least 2 characters in the scene')
        : basicMode
          ? firstProblem(basicCharacters, (text) => this.t(text))
          : castProblem(participants);
    this.state.setState({ charactersError: problem || null });
    return !problem;
  }

  /** Nobody has to read about it before it is done. */
  switchBasicMode(basicMode: boolean): void {
    tell(this.t('Switching Character Mode'), this.t(basicMode ? BASIC_MODE : LIBRARY_MODE));
    this.changeCast({ basicMode });
  }

  addCharacter(id: string): void {
    const { library, participants } = this.state.getState();
    const found = library.find((character) => character.id === id);
    if (found && !participants.includes(found)) this.changeCast({ participants: [...participants, found] });
  }

  removeCharacter(at: number): void {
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

  /** What was wrong may be mended by it. */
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

  /** Gives where the form has its first problem. */
  async saveScene(): Promise<SceneProblem | undefined> {
    if (this.state.getState().isSaving) return undefined;
    this.state.setState({ isSaving: true });
    try {
      // Nothing is written over what wasn't read.
      if (!(await this.reading)) return undefined;
      const { name, description } = this.state.getState();
      if (!this.validateSceneName(name)) return 'name';
      if (!this.validateSceneDesc(description)) return 'description';
      if (!this.validateCharacters()) return 'characters';
      this.storing = this.store().then(() => this.unsaved.forget());
      await this.storing;
      this.onEnd();
    } catch (error) {
      tell(this.t('Error'), `Failed to save scene: ${messageOf(error)}`);
    } finally {
      this.state.setState({ isSaving: false });
    }
    return undefined;
  }

  private async store(): Promise<void> {
    const { scene } = this;
    const state = this.state.getState();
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
    const before = scene && scene.id > 0 ? await database.findRoleplaySceneById(scene.id) : null;
    if (scene && scene.id > 0) await database.updateRoleplayScene({ ...values, id: scene.id }, characters);
    else await database.insertRoleplayScene(values, characters);
    this.pictures.keep([image, chatBackgroundImage]);
    await deleteUnusedPictures([before?.image, before?.backgroundImage, before?.chatBackgroundImage]).catch(
      console.error,
    );
  }
}

function firstProblem(characters: readonly SceneCharacterInput[], t: (text: string) => string): string | undefined {
  for (const character of characters) {
    const problem = characterProblem(character, characters, t);
    if (problem) return problem;
  }
  return undefined;
}
