import { phone } from '../../../../phone/ports/phone.ts';
import { base64ToUint8Array, uint8ArrayToString } from '../../utils/bytes.ts';

/** Error message for a picture without a card. */
export const NO_CARD = "Unable to find Tavern metadata from this PNG. Make sure it's in Tavern Character V2 format.";

/** The character card in a picture as JSON text; null without a card. */
export async function readTavernPNG(uri: string): Promise<string | null> {
  const text = await phone.VeyraNativeUtils.readPngTextChunk(uri, 'chara');
  return text === null ? null : decode(text);
}

function decode(text: string): string {
  try {
    return uint8ArrayToString(base64ToUint8Array(text));
  } catch {
    throw new Error('The character card in this picture is damaged.');
  }
}
