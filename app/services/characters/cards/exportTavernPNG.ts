import { phone } from '../../../../phone/ports/phone.ts';
import { TEMPORARY } from '../../../config/folders.ts';
import type { CharacterCard } from '../../../models/characters/Character.ts';
import { ask } from '../../utils/alerts.ts';
import { uint8ArrayToBase64 } from '../../utils/bytes.ts';
import { messageOf } from '../../utils/errors.ts';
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
  const text = uint8ArrayToBase64(new TextEncoder().encode(JSON.stringify(toForeignCard(card))));
  await phone.VeyraNativeUtils.modifyPngTextChunk(path, path, 'chara', text);
  return path;
}

const SHARE = 0;
const SAVE = 1;

/** Asks whether to share the file with another app or to save it in a folder. */
export async function shareOrSaveTavernPNG(path: string): Promise<void> {
  const choice = await ask('Backup successful', 'Choose where to save your backup', [
    { text: 'Share' },
    { text: 'Save' },
    { text: 'Done', style: 'cancel' },
  ]);
  if (choice === SHARE) await share(path);
  if (choice === SAVE) await save(path);
}

async function share(path: string): Promise<void> {
  try {
    const { shared } = await phone.share.open({ path: `file://${path}`, type: 'image/png' });
    console.log(shared ? 'The card was shared.' : 'The card was not shared.');
  } catch (error) {
    console.log('The card was not shared:', messageOf(error));
  }
}

async function save(path: string): Promise<void> {
  try {
    const { granted, uri } = await phone.documents.requestFolder();
    if (!granted) {
      await ask('Permission denied', 'Please grant permission to save files');
      return;
    }
    await phone.VeyraNativeUtils.androidCopyFileToSafDirectory(path, uri);
    await ask('Success', 'Backup file saved successfully!');
  } catch (error) {
    await ask('Error', 'Failed to save file in selected location. {{error}}', undefined, { pieces: { error } });
  }
}
