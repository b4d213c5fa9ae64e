import { phone } from '../../../phone/ports/phone.ts';
import { DOCUMENTS, USER_CHARACTER_LOCAL_FILE_FOLDER } from '../../config/folders.ts';
import { SENTIMENT_LABELS, type SentimentLabel } from '../../models/sentiments.ts';

/** A mood may have a short film in place of a picture. */
export const isFilm = (address: string) => /\.(mp4|m4v|mov|webm)$/i.test(address);

/** The pictures of a character's moods; only the moods that have one. */
export async function getCharacterExpressionImages(
  characterId: string,
): Promise<Partial<Record<SentimentLabel, string>>> {
  const files = await phone.files.list(`${DOCUMENTS}/${USER_CHARACTER_LOCAL_FILE_FOLDER}`);
  return Object.fromEntries(
    SENTIMENT_LABELS.flatMap((label) => {
      const name = `${characterId}-${label}`;
      const file =
        files.find((one) => one.name.startsWith(`${name}.`)) ?? files.find((one) => one.name.startsWith(name));
      return file ? [[label, `file://${file.path}`]] : [];
    }),
  );
}
