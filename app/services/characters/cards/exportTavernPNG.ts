/*
 * Converts the picture to a new PNG in the temporary folder, then puts the card into the `chara`
 * text chunk of that same file, where `readTavernPNG` looks for it.
 */
import { phone } from '../../../../phone/ports/phone.ts';
import { TEMPORARY } from '../../../config/folders.ts';
import type { CharacterCard } from '../../../models/characters/Character.ts';
import { uint8ArrayToBase64 } from '../../utils/bytes.ts';
import { invalidPictureError } from '../../utils/pickedImages.ts';
import { toForeignCard } from '../characterCards.ts';

/** Draws the character's picture again, without its metadata, and writes the card into it. Returns the file's path. */
export async function writeTavernPNG(card: CharacterCard, imageUri: string | null | undefined): Promise<string> {
  if (!imageUri) throw new Error('You must select a character profile image to export');
  const path = `${TEMPORARY}/tavern_character_${card.data.name.replace(/[^a-zA-Z0-9]/g, '_')}.png`;
  await phone.VeyraNativeUtils.convertJPG2PNG(imageUri, path).catch((error) => {
    console.warn('The picture was not converted:', error);
    throw invalidPictureError();
  });
  // Encoded as UTF-8 and then Base64, so that letters such as `ë` are stored as plain ASCII.
  // `toForeignCard` has moved the first greeting to `first_mes` by then.
  const text = uint8ArrayToBase64(new TextEncoder().encode(JSON.stringify(toForeignCard(card))));
  await phone.VeyraNativeUtils.modifyPngTextChunk(path, path, 'chara', text);
  return path;
}
