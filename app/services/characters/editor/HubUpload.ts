/*
 * Publishes a saved character: it checks the form, uploads three pictures one after another and
 * then posts the texts with the addresses of the pictures. The id in the answer goes into the
 * shared core, and the save passed to the constructor then writes it to the character's row.
 * Progress and errors reach the screen through the state. One abort signal covers all requests of
 * an upload, but not the save that follows.
 */
import { phone } from '../../../../phone/ports/phone.ts';
import { DOCUMENTS } from '../../../config/folders.ts';
import { VEYRA_API_URL } from '../../../config/services.ts';
import { t } from '../../../i18n/translation.ts';
import { Database } from '../../database/Database.ts';
import { tell, translateError } from '../../utils/alerts.ts';
import { type ImageReference, isVideo } from '../../utils/pickedImages.ts';
import { uploadImageToVeyraApiCharacterHub } from '../characterHub.ts';
import { cardProblem } from '../safeguard/minors.ts';
import type { CharacterEditorState } from './CharacterEditorState.ts';
import type { EditorCore } from './EditorCore.ts';
import { splitTags } from './splitTags.ts';

const MAX_CREATOR_LENGTH = 10;
const MAX_SOURCE_LENGTH = 20;

/** Publishes the character on the hub. */
export class HubUpload {
  /**
   * Belongs to the latest upload, so that `cancel` can reach it. Aborting after the requests have
   * finished has no effect on them.
   */
  private uploading: AbortController | undefined;

  constructor(
    private readonly core: EditorCore,
    private readonly save: () => Promise<void>,
  ) {}

  async shareCharacter(): Promise<void> {
    const { state } = this.core;
    // A snapshot: the values checked here are the ones uploaded, even if the state changes
    // meanwhile.
    const character = state.getState();
    const shareError = problemOf(character);
    state.setState({ shareError });
    if (shareError) return;
    state.setState({ showUploadProgress: true });
    const uploading = new AbortController();
    this.uploading = uploading;
    try {
      this.core.personalityHubId = await this.upload(character, uploading.signal);
    } catch (error) {
      // A cancelled upload shows no error. The share dialog isn't closed here, so the user can try
      // again.
      state.setState({
        shareError: uploading.signal.aborted ? null : translateError(error),
        showUploadProgress: false,
      });
      return;
    }
    state.setState({ showUploadProgress: false, showShareDialog: false });
    // With the hub's id, so that the next upload replaces this one. The user may close the page at once.
    await this.save();
    tell(
      'Success',
      'Your character was uploaded successfully! You can find it in the Personality Hub after a few minutes.',
    );
  }

  /** Cancels the upload, for instance if the hub doesn't answer. */
  cancel(): void {
    this.uploading?.abort();
  }

  private async upload(character: CharacterEditorState, signal: AbortSignal): Promise<number> {
    const { image, backgroundImage, chatBackgroundImage, source, scenario, tags } = character;
    const addresses: string[] = [];
    // The order must match the destructuring of `addresses` below. The step is the number of
    // finished pictures plus one, so it runs from 1 to 3, and the final request is step 4.
    for (const picture of [image, backgroundImage, chatBackgroundImage]) {
      this.core.state.setState({ uploadStep: addresses.length + 1 });
      addresses.push((await uploadImageToVeyraApiCharacterHub(addressOf(picture), signal)).url);
    }
    this.core.state.setState({ uploadStep: 4 });
    const [imageUrl, imageBgUrl, imageChatBgUrl] = addresses;
    // With the id in the query the hub's entry is replaced, without it a new one is created.
    const query = (await this.isOnHub()) ? `?id=${this.core.personalityHubId}` : '';
    const response = await phone.http.request({
      method: 'POST',
      url: `${VEYRA_API_URL}/character${query}`,
      headers: { Accept: 'application/json', 'Content-Type': 'application/json' },
      once: true,
      signal,
      body: JSON.stringify({
        name: character.name,
        description: character.description,
        personality: character.personality,
        greeting: character.greetings[0] ?? '',
        imageUrl,
        imageBgUrl,
        imageChatBgUrl,
        creator: character.creator,
        editPassword: character.editPassword,
        source: source || undefined,
        scenario: scenario || undefined,
        tags: splitTags(tags).join(',') || undefined,
      }),
    });
    if (!response.ok) throw new Error(t('Error uploading character! {{answer}}', { answer: response.body }));
    return JSON.parse(response.body).id;
  }

  /** Earlier versions gave a copy the id of its original, which it must not replace. */
  private async isOnHub(): Promise<boolean> {
    const { characterId, personalityHubId } = this.core;
    if (personalityHubId === null) return false;
    const characters = await (await Database.getInstance()).CHARACTERS.getAllUserCharacters();
    // The character with the lowest id owns the entry. If characters 3 and 5 both have hub id 40,
    // sharing 3 replaces entry 40, while sharing 5 creates a new one.
    return !characters.some((other) => other.id < characterId && other.personalityHubId === personalityHubId);
  }
}

/**
 * Gives an empty string for no picture and for a built-in one, which has a name and no file.
 * `problemOf` treats both as missing.
 */
const addressOf = (picture: ImageReference) => (typeof picture === 'string' ? '' : (picture?.uri ?? ''));
const isStored = (picture: ImageReference) => addressOf(picture).startsWith(`file://${DOCUMENTS}`);

/** The first reason why the character can't be shared, or null. */
function problemOf(character: CharacterEditorState): string | null {
  const { image, backgroundImage, chatBackgroundImage, creator, editPassword, source } = character;
  const pictures = { profile: image, background: backgroundImage, 'chat background': chatBackgroundImage };
  for (const [what, picture] of Object.entries(pictures)) {
    // The hub doesn't support videos.
    if (!addressOf(picture) || isVideo(addressOf(picture)))
      return `You must select a character ${what} image before you can share them.`;
  }
  // A newly picked picture still has its address outside the documents folder. Only a saved and
  // reloaded one passes.
  if (!Object.values(pictures).every(isStored)) return 'Save the character first.';
  if (!creator) return 'You must enter a creator name.';
  if (!editPassword) return 'You must enter an edit password.';
  if (creator.length > MAX_CREATOR_LENGTH) return 'Your creator name must be less than 10 characters.';
  if (source.length > MAX_SOURCE_LENGTH) return 'Your source name must be less than 20 characters.';
  // Runs last, on the character in the form of a card: tags as a list, and greetings under the
  // card's field name.
  return cardProblem({ ...character, tags: splitTags(character.tags), alternate_greetings: [...character.greetings] });
}
