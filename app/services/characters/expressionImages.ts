import { phone } from '../../../phone/ports/phone.ts';
import { DOCUMENTS, USER_CHARACTER_LOCAL_FILE_FOLDER } from '../../config/folders.ts';
import { SENTIMENT_LABELS, type SentimentLabel } from '../../models/sentiments.ts';

/** The pictures of a character's expressions. Expressions without one are missing. */
export async function getCharacterExpressionImages(
  characterId: string,
): Promise<Partial<Record<SentimentLabel, string>>> {
  const files = await phone.files.list(`${DOCUMENTS}/${USER_CHARACTER_LOCAL_FILE_FOLDER}`);
  return Object.fromEntries(
    SENTIMENT_LABELS.flatMap((label) => {
      const find = (start: string) => files.find(({ name }) => name.toLowerCase().startsWith(start));
      const file = find(`${characterId}-${label}.`) ?? find(`${characterId}-${label}`);
      return file ? [[label, `file://${file.path}`]] : [];
    }),
  );
}

/** Whether a picture with this name goes when an expression is removed: "joy-1" is shown for "joy" if that has no other. */
export const isShownFor = (expression: string, name: string): boolean =>
  name === expression || (SENTIMENT_LABELS.some((label) => label === expression) && name.startsWith(expression));
