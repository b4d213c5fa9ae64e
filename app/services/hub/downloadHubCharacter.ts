import { phone } from '../../../phone/ports/phone.ts';
import { DOCUMENTS, USER_CHARACTER_LOCAL_FILE_FOLDER } from '../../config/folders.ts';
import type { CharacterCard } from '../../models/characters/Character.ts';
import { requireDecentCard } from '../characters/safeguard/minors.ts';
import { NOTHING_CHOSEN } from '../characters/savedCharacters.ts';
import { Database } from '../database/Database.ts';
import { getFilenameWithExtFromPath } from '../utils/paths.ts';
import { requirePicture } from '../utils/pickedImages.ts';
import type { HubCharacter } from './HubCharacter.ts';

/** Of a picture's own name, so that its file's name never gets too long. */
const LONGEST_NAME = 100;

const LARGEST_PICTURE = 32 << 20;

interface Options {
  signal: AbortSignal;
  /** Counts the pictures from 1. */
  onStep: (step: number) => void;
}

/** Stores the character with its pictures and gives its row id. */
export async function downloadHubCharacter(character: HubCharacter, { signal, onStep }: Options): Promise<number> {
  const card = JSON.stringify(cardOf(character));
  requireDecentCard(card);
  const pictures: (string | null)[] = [];
  try {
    for (const address of [character.imageUrl, character.imageBgUrl, character.imageChatBgUrl]) {
      onStep(pictures.length + 1);
      pictures.push(address ? await downloadPicture(address, signal) : null);
    }
    signal.throwIfAborted();
    return await storeCharacter(character.id, card, pictures);
  } catch (error) {
    for (const path of pictures) if (path) phone.files.delete(`${DOCUMENTS}/${path}`).catch(console.error);
    throw error;
  }
}

async function downloadPicture(address: string, signal: AbortSignal): Promise<string> {
  const name = getFilenameWithExtFromPath(new URL(address).pathname).slice(-LONGEST_NAME);
  const path = `${USER_CHARACTER_LOCAL_FILE_FOLDER}/${crypto.randomUUID()}${name}`;
  const file = `${DOCUMENTS}/${path}`;
  await phone.http.download(address, file, { signal, largest: LARGEST_PICTURE });
  // The log-in page of a network answers in a picture's place as if all were well.
  await requirePicture(file).catch(async (error) => {
    await phone.files.delete(file);
    throw error;
  });
  return path;
}

async function storeCharacter(hubId: number, card: string, pictures: (string | null)[]): Promise<number> {
  const [image = null, backgroundImage = null, chatBackgroundImage = null] = pictures;
  const { CHARACTERS } = await Database.getInstance();
  return CHARACTERS.insertOrUpdateUserCharacterV2({
    ...NOTHING_CHOSEN,
    id: 0,
    image,
    backgroundImage,
    chatBackgroundImage,
    tavernCharacterCard: card,
    personalityHubId: hubId,
    voiceId: null,
    enableToolkit: 0,
  });
}

/** Its greeting stays the first one, until the character is saved in the editor. */
function cardOf({ name, description, personality, scenario, greeting, tags, creator, source }: HubCharacter) {
  const card: CharacterCard = {
    spec: 'chara_card_v2',
    spec_version: '2.0',
    data: {
      name,
      description,
      personality,
      scenario,
      first_mes: greeting,
      tags: tags ? tags.split(',') : [],
      mes_example: '',
      alternate_greetings: [],
      character_version: '1.0',
      creator,
      creator_notes: '',
      extensions: {},
      post_history_instructions: '',
      system_prompt: '',
      source: source || undefined,
    },
  };
  return card;
}
