import { phone } from '../../../../phone/ports/phone.ts';
import { DOCUMENTS, TEMPORARY, USER_CHARACTER_LOCAL_FILE_FOLDER } from '../../../config/folders.ts';
import type { Character } from '../../../models/characters/Character.ts';
import { Database } from '../../database/Database.ts';
import { dirname, getExtension } from '../../utils/paths.ts';
import { onceForEach } from '../../utils/values.ts';
import { requireAllowedCard } from '../safeguard/minors.ts';

/** Stores a copy of the character and its pictures, and returns its row id. */
export async function duplicateCharacter(character: Character): Promise<number> {
  const id = await copyRow(character);
  if (character.userCharacterId) await copyExpressions(`${character.id}-`, `custom-${id}-`);
  return id;
}

/** The file names of expressions start with the character's id. */
async function copyExpressions(from: string, to: string): Promise<void> {
  const files = await phone.files.list(`${DOCUMENTS}/${USER_CHARACTER_LOCAL_FILE_FOLDER}`);
  for (const { name, path } of files.filter((file) => file.name.startsWith(from))) {
    await phone.files.copy(path, `${dirname(path)}/${to}${name.slice(from.length)}`);
  }
}

async function copyRow(character: Character): Promise<number> {
  const { userCharacterId, charCard, imgGenSettings } = character;
  const database = await Database.getInstance();
  const stored = userCharacterId ? await database.CHARACTERS.findUserCharacterById(userCharacterId) : null;
  const tavernCharacterCard = stored?.tavernCharacterCard ?? JSON.stringify(charCard);
  requireAllowedCard(tavernCharacterCard);
  const copy = onceForEach(copyPicture);
  const [image, backgroundImage, chatBackgroundImage] = await Promise.all([
    copy(character.imageName),
    copy(character.backgroundImageName),
    copy(chatBackgroundOf(character)),
  ]);
  return database.CHARACTERS.insertOrUpdateUserCharacterV2({
    id: 0,
    image,
    backgroundImage,
    chatBackgroundImage,
    chatAnimatedBackgroundImage: character.chatBackgroundAnimatedImage || null,
    tavernCharacterCard,
    personalityHubId: null,
    voiceId: stored?.voiceId ?? character.voiceId ?? null,
    enableToolkit: stored?.enableToolkit ?? 0,
    temp: stored?.temp ?? null,
    dynTempRange: stored?.dynTempRange ?? null,
    topP: stored?.topP ?? null,
    minP: stored?.minP ?? null,
    sdModelId: stored?.sdModelId ?? imgGenSettings?.sdModel.id ?? null,
    allowSendImg: stored?.allowSendImg ?? imgGenSettings?.allowSendImg ?? false,
    imgGenFallbackPhrase: stored?.imgGenFallbackPhrase ?? imgGenSettings?.imgGenFallbackPhrase ?? null,
    alwaysIncludeCharDescInImgPrompt:
      stored?.alwaysIncludeCharDescInImgPrompt ?? imgGenSettings?.alwaysIncludeCharDescInImgPrompt ?? false,
    imgPromptPrefix: stored?.imgPromptPrefix ?? null,
    agentIds: stored?.agentIds ?? null,
    referenceDocIds: stored?.referenceDocIds ?? null,
  });
}

/** Built-in characters also have a background picture if their chats show an animation or none. */
const chatBackgroundOf = ({ id, type, chatBackgroundImage }: Character) =>
  type !== 'user' && /^(none$|rive-)/.test(chatBackgroundImage) ? `characters/${id}_chatbg.jpg` : chatBackgroundImage;

/** Returns the path of the copy. Names of animated backgrounds stay, and placeholder pictures aren't copied. */
async function copyPicture(source: string): Promise<string | null> {
  const copyTo = async (extension: string, copy: (path: string) => Promise<void>) => {
    const path = `${USER_CHARACTER_LOCAL_FILE_FOLDER}/${crypto.randomUUID()}-characterImg.${extension}`;
    await copy(`${DOCUMENTS}/${path}`);
    return path;
  };
  if (source.startsWith('rive')) return source;
  if (source.startsWith('file://')) {
    const exists = await phone.files.exists(source);
    return exists ? copyTo(getExtension(source) || 'png', (path) => phone.files.copy(source, path)) : null;
  }
  if (!source.startsWith('characters/')) return null;
  const extension = getExtension(source);
  // Character cards need JPEG or PNG.
  if (extension === 'webp') return copyTo('png', (path) => convertAsset(source, path));
  return copyTo(extension, (path) => phone.files.copyAsset(source, path));
}

async function convertAsset(source: string, path: string): Promise<void> {
  const original = `${TEMPORARY}/${crypto.randomUUID()}.webp`;
  await phone.files.copyAsset(source, original);
  await phone.VeyraNativeUtils.convertJPG2PNG(original, path);
  await phone.files.delete(original);
}
