/*
 * Drives the editing of one character, from loading its stored row and a leftover draft to
 * validating and saving it. All parts share one core, which holds the values and remembers which
 * of them the user has changed, so loaded data doesn't replace an edit. `open` comes first: it
 * starts the read, offers the draft and brings both together in the core. Saving waits for that
 * read, checks the texts, writes the row and only then deletes the draft. An upload to the hub
 * ends in the same save, which carries the new hub id into the row.
 */
import { EVENT_REFRESH_CHARACTERS } from '../../../config/channels.ts';
import { DOCUMENTS } from '../../../config/folders.ts';
import type { SDModel } from '../../../models/SDModels.ts';
import type { TTSVoice } from '../../../models/TTSVoices.ts';
import { loadAllAgentsData } from '../../agents/agentFiles.ts';
import type { Live2DModel } from '../../avatars/Live2DModel.ts';
import { Live2DService } from '../../avatars/Live2DService.ts';
import { Database } from '../../database/Database.ts';
import type { UserCharacterV2 } from '../../database/DBCharacterService.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import { DEFAULT_IMAGE_GEN_FALLBACK_PHRASE, ImageGenService } from '../../imagegen/ImageGenService.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { tell } from '../../utils/alerts.ts';
import type { ImageReference } from '../../utils/pickedImages.ts';
import { toggled } from '../../utils/values.ts';
import { parseVoiceId } from '../../voice/parseVoiceId.ts';
import { getVoiceId } from '../../voice/voiceId.ts';
import { getCharacterExpressionImages } from '../expressionImages.ts';
import { type CharacterToSave, discardPictures, findSaved, saveCharacter } from '../savedCharacters.ts';
import type { CharacterEditorState } from './CharacterEditorState.ts';
import { checkSamplerValues, descriptionProblem, nameProblem } from './checks.ts';
import { EditorCards } from './EditorCards.ts';
import { EditorCore } from './EditorCore.ts';
import { EditorExpressions } from './EditorExpressions.ts';
import { EditorPictures } from './EditorPictures.ts';
import { HubUpload } from './HubUpload.ts';
import { splitTags } from './splitTags.ts';
import { readUnsaved, type UnsavedCharacter } from './unsavedCharacter.ts';

interface Options {
  /** 0 for a new character. */
  characterId: number;
  /** Called when the character has been saved. */
  onSaved: () => void;
  /** Called when several cards were imported as new characters. */
  onImported: () => void;
}

/** Edits a new or stored character. */
export class CharacterEditor {
  readonly core: EditorCore;
  readonly pictures: EditorPictures;
  readonly expressions: EditorExpressions;
  readonly cards: EditorCards;
  readonly hub: HubUpload;
  private readonly onSaved: () => void;
  /**
   * The latest read, kept with its rejection so that `ensureLoaded` can tell a failed load from a
   * finished one. Undefined until `open` is called.
   */
  private reading: Promise<void> | undefined;

  constructor({ characterId, onSaved, onImported }: Options) {
    this.core = new EditorCore(characterId);
    this.pictures = new EditorPictures(this.core);
    this.expressions = new EditorExpressions(this.core);
    this.cards = new EditorCards(this.core, onImported);
    this.hub = new HubUpload(this.core, () => this.onSaveChar());
    this.onSaved = onSaved;
  }

  get state() {
    return this.core.state;
  }

  /** Call `close` when the screen closes. */
  async open(): Promise<void> {
    this.reading = this.read();
    // Unlike `this.reading`, this promise doesn't reject: the error is told, and `isLoaded` is set
    // after a failure too.
    const reading = this.reading
      .catch((error) => tell('Error', 'Error loading character: {{error}}', { error }))
      .finally(() => this.state.setState({ isLoaded: true }));
    // The offer starts while the read is still running. The draft is parsed only afterwards,
    // because `readUnsaved` receives the state and needs the loaded one.
    const unsaved = await this.core.unsaved.offerToRestore(async (json) => {
      await reading;
      return readUnsaved(json, this.state.getState());
    });
    if (unsaved) await this.restore(unsaved);
    // Without a draft to restore, nothing has waited for the read yet, and `showVoice` needs the
    // voice id from the stored row.
    await reading;
    await this.showVoice();
  }

  /** Stores unsaved changes for the next visit. */
  async close(): Promise<void> {
    await this.core.unsaved.flush();
  }

  private async restore({ expressions = {}, mark, ...values }: UnsavedCharacter): Promise<void> {
    // A mark means that saving a new character had begun. If its row is found, the editor goes on
    // with that row's id, otherwise the id stays as it was.
    if (mark) this.core.characterId = (await findSaved(mark)) ?? this.core.characterId;
    this.core.change(values);
    this.core.changeExpressions(expressions);
  }

  /**
   * Can run again after a failure without losing edits, because `fill` skips the values that the
   * user has changed.
   */
  private async read(): Promise<void> {
    const { core } = this;
    const { CHARACTERS } = await Database.getInstance();
    // `loadOptions` returns nothing but puts its lists into the state, so its place in the result
    // is ignored. An id of 0 skips the query and gives a null row.
    const [row, live2DModels, imageModels] = await Promise.all([
      core.characterId ? CHARACTERS.findUserCharacterById(core.characterId) : null,
      Live2DService.getLive2DModels(),
      ImageGenService.getAllSDModels(),
      this.loadOptions(),
    ]);
    // Must be read after the queries above, since `loadOptions` has just set it. The initial empty
    // list would make the filter below drop every document.
    const { availableReferenceDocs } = this.state.getState();
    this.state.setState({ live2DModels, imageModels });
    if (!row) return;
    core.stored = row;
    // An id that is already set wins, such as one that an upload has returned.
    core.personalityHubId ??= row.personalityHubId;
    core.fillVariablesFromTavernCardString(row.tavernCharacterCard ?? '', 'storage');
    // An empty column gives [0], because `Number('')` is 0, and the filter drops it as an unknown
    // id. If "3,7" is stored and only document 7 still exists, [3, 7] becomes [7].
    const documents = (row.referenceDocIds ?? '').split(',').map(Number);
    core.fill({
      image: storedPicture(row.image),
      backgroundImage: storedPicture(row.backgroundImage),
      chatBackgroundImage: storedPicture(row.chatBackgroundImage),
      chatAnimatedBackgroundImage: row.chatAnimatedBackgroundImage || null,
      referenceDocIds: documents.filter((id) => availableReferenceDocs.some((known) => known.id === id)),
      agentIds: row.agentIds ? row.agentIds.split(',') : [],
      voiceId: row.voiceId,
      sdModelId: row.sdModelId,
      alwaysIncludeCharDescInImgPrompt: Boolean(row.alwaysIncludeCharDescInImgPrompt),
      imgGenFallbackPhrase: row.imgGenFallbackPhrase || DEFAULT_IMAGE_GEN_FALLBACK_PHRASE,
      imgPromptPrefix: row.imgPromptPrefix ?? '',
    });
    // Not awaited, so the pictures may arrive after the form is ready. A failure is only logged
    // and doesn't count as a failed read.
    getCharacterExpressionImages(`custom-${row.id}`).then((stored) => core.fillExpressions(stored), console.error);
  }

  /** Loads the documents and agents to choose from. Called again when the user returns from creating one. */
  async loadOptions(): Promise<void> {
    const { REFERENCES } = await Database.getInstance();
    const [availableReferenceDocs, availableAgents, enabledApps, [engine]] = await Promise.all([
      REFERENCES.getAllReferenceDocs(),
      loadAllAgentsData(),
      UserSettingsService.getEnabledApps(),
      UserSettingsService.getInferenceSettings(`custom-${this.core.characterId}`),
    ]);
    const usesLocalModel = engine.type === 'local';
    this.state.setState({ availableReferenceDocs, availableAgents, enabledApps, usesLocalModel });
  }

  /**
   * Keeps an invalid name as well, so the state and the draft match what was typed. The error
   * blocks saving and sharing, not typing.
   */
  validateCharacterName(name: string): void {
    this.core.change({ name });
    this.state.setState({ nameError: nameProblem(name) });
  }

  validateCharacterDesc(description: string): void {
    this.core.change({ description });
    this.state.setState({ descriptionError: descriptionProblem(description) });
  }

  /** Shows all errors. Returns true without errors. */
  validateCharacterInputs(): boolean {
    const { name, description } = this.state.getState();
    // Computed afresh, because loaded or imported texts haven't passed through the two methods
    // above. Both are checked before returning, so two errors appear together.
    const nameError = nameProblem(name);
    const descriptionError = descriptionProblem(description);
    this.state.setState({ nameError, descriptionError });
    if (nameError || descriptionError) this.core.showTop('Core Info');
    return !nameError && !descriptionError;
  }

  /**
   * Errors are told here and not thrown, so the promise also resolves after a failed save.
   */
  async onSaveChar(): Promise<void> {
    if (this.state.getState().isSaving) return;
    // Set before the first `await`, so a second tap during the save returns at once. The `finally`
    // block clears it, also after failed validation.
    this.state.setState({ isSaving: true });
    try {
      await this.ensureLoaded();
      if (!this.validateCharacterInputs()) return;
      const problems = await this.save();
      // Must follow `save`: if that throws, the draft remains for the next visit.
      await this.core.unsaved.delete();
      await discardPictures(this.state.getState());
      if (problems.length)
        tell('Error', '{{problems}}\n\nThe character was saved without it.', {
          problems: problems.join('\n'),
        });
      this.onSaved();
      deviceEvents.emit(EVENT_REFRESH_CHARACTERS, [this.core.characterId]);
    } catch (error) {
      tell('Error', 'Failed to save character: {{error}}', { error });
    } finally {
      this.state.setState({ isSaving: false });
    }
  }

  /** Saving would overwrite values that weren't loaded, so loading is repeated if it has failed. */
  private async ensureLoaded(): Promise<void> {
    try {
      await this.reading;
    } catch {
      // Replaces the failed promise, so later callers wait for the new attempt. If this one fails
      // too, the error ends the save before anything is written.
      this.reading = this.read();
      await this.reading;
    }
  }

  /** Returns the errors in stored sampler values, which are not saved. */
  private async save(): Promise<string[]> {
    const { characterId, stored, personalityHubId } = this.core;
    const { values: samplerValues, problems } = checkSamplerValues(stored);
    const state = this.state.getState();
    // Values without a field in the editor come from `stored`, or from a default for a new
    // character. `expressions` holds just the changed ones, with null for a removed picture.
    const character: CharacterToSave = {
      id: characterId,
      name: state.name,
      description: state.description,
      personality: state.personality,
      scenario: state.scenario,
      image: state.image,
      backgroundImage: state.backgroundImage,
      chatBackgroundImage: state.chatBackgroundImage,
      chatAnimatedBackgroundImage: state.chatAnimatedBackgroundImage,
      creator: state.creator,
      greetings: [...state.greetings],
      tags: splitTags(state.tags.toLowerCase()),
      source: state.source,
      unused: state.unused,
      voice: state.voiceId,
      personalityHubId,
      enableToolkit: stored?.enableToolkit ?? 0,
      ...samplerValues,
      expressions: this.core.expressionsToSave(),
      sdModelId: state.sdModelId,
      allowSendImg: stored?.allowSendImg ?? false,
      imgGenFallbackPhrase: state.imgGenFallbackPhrase,
      alwaysIncludeCharDescInImgPrompt: state.alwaysIncludeCharDescInImgPrompt,
      imgPromptPrefix: state.imgPromptPrefix,
      agentIds: agentsToSave(state),
      referenceDocIds: state.referenceDocIds.join(','),
    };
    // If the app ends after the row is written but before the draft is deleted, the draft still
    // has the mark, and `restore` can look up the row.
    await saveCharacter(character, (mark) => this.core.keepMark(mark));
    return problems;
  }

  selectLive2DModel({ name }: Live2DModel): void {
    this.core.change({ chatAnimatedBackgroundImage: `live2d-${name}` });
    this.state.setState({ showLive2DDialog: false });
  }

  selectVoice(voice: TTSVoice): void {
    // Only the id belongs to the character and its draft. The voice object goes straight into the
    // state and isn't marked as a change.
    this.core.change({ voiceId: getVoiceId(voice) });
    this.state.setState({ voice });
  }

  /** Null if the character sends no pictures. */
  selectImageModel(model: SDModel | null): void {
    this.core.change({ sdModelId: model?.id ?? null });
    this.state.setState({ showImageModelSheet: false });
  }

  /** Loads the name of the voice, for some voices from a service. */
  private async showVoice(): Promise<void> {
    const { voiceId } = this.state.getState();
    const voice = await parseVoiceId(voiceId).catch(console.warn);
    // The user may have chosen another voice during the lookup, so a late answer for the old id is
    // dropped. A failed lookup gives undefined and changes nothing.
    if (voice && this.state.getState().voiceId === voiceId) this.state.setState({ voice });
  }

  toggleAttachedReferenceDoc(id: number): void {
    this.core.change({ referenceDocIds: toggled(this.state.getState().referenceDocIds, id) });
  }

  toggleCharacterAgent(id: string): void {
    this.core.change({ agentIds: toggled(this.state.getState().agentIds, id) });
  }

  /** Opens the form if the character is valid. */
  async openShareModal(): Promise<void> {
    // Otherwise the check could see the empty initial texts. A failure is ignored here because
    // `open` reports it.
    await this.reading?.catch(() => {});
    if (this.validateCharacterInputs()) this.state.setState({ showShareDialog: true });
  }
}

/** Removes deleted agents. If none are available, the mini-app may be uninstalled, so all ids stay. */
function agentsToSave({ agentIds, availableAgents }: Pick<CharacterEditorState, 'agentIds' | 'availableAgents'>) {
  // With "a" and "b" chosen and only "a" available, "a" is saved. With an empty list, "a,b" is
  // saved.
  const exists = (id: string) => !availableAgents.length || availableAgents.some((agent) => agent.id === id);
  return agentIds.filter(exists).join(',');
}

/** Built-in animated backgrounds have a name instead of a path. */
function storedPicture(path: UserCharacterV2['image']): ImageReference {
  // A missing path stays as it is too. Others become addresses below the documents folder, and
  // `HubUpload` recognizes saved pictures by that beginning.
  if (!path || path.startsWith('rive')) return path;
  return { uri: `file://${DOCUMENTS}/${path}` };
}
