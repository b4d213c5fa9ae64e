import { phone } from '../../../phone/ports/phone.ts';
import { DOCUMENTS, USER_CHARACTER_LOCAL_FILE_FOLDER } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import type { CharacterCardData } from '../../models/characters/Character.ts';
import type { TTSVoice } from '../../models/TTSVoices.ts';
import { Database } from '../database/Database.ts';
import type { UserCharacterV2, UserCharacterV2Input } from '../database/DBCharacterService.ts';
import { translateError } from '../utils/alerts.ts';
import { copyIfUserSelectedImage, discardPicked, type ImageReference } from '../utils/pickedImages.ts';
import { onceForEach } from '../utils/values.ts';
import { getVoiceId } from '../voice/voiceId.ts';
import { createCharacterCard } from './characterCards.ts';
import { isShownFor } from './expressionImages.ts';
import { requireAllowedCard } from './safeguard/minors.ts';
import { deleteUnusedPictures } from './unusedPictures.ts';

/** The values of a character to save. */
export interface CharacterToSave
  extends Omit<
    UserCharacterV2Input,
    'id' | 'image' | 'backgroundImage' | 'chatBackgroundImage' | 'tavernCharacterCard' | 'voiceId' | 'enableToolkit'
  > {
  /** 0 or undefined for a new character. */
  id?: number;
  name: string;
  description: string;
  personality: string;
  scenario: string;
  image: ImageReference;
  backgroundImage: ImageReference;
  chatBackgroundImage: ImageReference;
  creator: string;
  greetings: string[];
  tags: string[];
  /** The work that the character comes from. */
  source?: string;
  /** Other fields of an imported card. */
  unused?: CharacterCardData['unused'];
  /** A voice, or its stored id. */
  voice: TTSVoice | string | null;
  enableToolkit: boolean | number;
  /** Pictures by emotion. Null removes a picture. */
  expressions?: Record<string, ImageReference> | null;
}

/** Values of a new character that the user has not set. */
export const DEFAULT_CHARACTER_OPTIONS = {
  chatAnimatedBackgroundImage: null,
  personalityHubId: null,
  temp: null,
  dynTempRange: null,
  topP: null,
  minP: null,
  sdModelId: null,
  allowSendImg: false,
  imgGenFallbackPhrase: null,
  alwaysIncludeCharDescInImgPrompt: false,
  imgPromptPrefix: null,
  agentIds: null,
  referenceDocIds: null,
} satisfies Partial<CharacterToSave>;

const FOLDER = USER_CHARACTER_LOCAL_FILE_FOLDER;

/**
 * Saves a character with its pictures, and returns its row id. `onNew` gets a mark right before a new character is
 * stored. If the app closes before the draft is deleted, `findSaved` finds the stored character by this mark, so that
 * it isn't created twice.
 */
export async function saveCharacter(
  character: CharacterToSave,
  onNew?: (mark: string) => Promise<void>,
): Promise<number> {
  const { name, description, personality, scenario, creator, greetings, tags, source, unused } = character;
  const { voice, enableToolkit, expressions, ...settings } = character;
  const texts = { name, description, personality, scenario, creator };
  const card = createCharacterCard(texts, { greetings, tags, source, unused });
  const tavernCharacterCard = JSON.stringify(card);
  requireAllowedCard(tavernCharacterCard);
  const database = await Database.getInstance();
  // An imported card has one picture for all three places.
  const storePicture = onceForEach((picture: ImageReference) =>
    copyIfUserSelectedImage(picture, FOLDER, `${crypto.randomUUID()}-characterImg`),
  );
  const [image, backgroundImage, chatBackgroundImage] = await Promise.all([
    storePicture(character.image),
    storePicture(character.backgroundImage),
    storePicture(character.chatBackgroundImage),
  ]);
  const before = character.id ? await database.CHARACTERS.findUserCharacterById(character.id) : null;
  if (!character.id) await onNew?.(await markOf(tavernCharacterCard));
  const id = await database.CHARACTERS.insertOrUpdateUserCharacterV2({
    ...settings,
    id: character.id ?? 0,
    image,
    backgroundImage,
    chatBackgroundImage,
    tavernCharacterCard,
    voiceId: typeof voice === 'string' ? voice : voice && getVoiceId(voice),
    enableToolkit: enableToolkit ? 1 : 0,
  });
  try {
    await saveExpressions(id, expressions ?? {});
  } catch (error) {
    // Otherwise the next attempt would create a second character.
    if (!character.id) await database.CHARACTERS.deleteUserCharacterById(id);
    throw error;
  }
  if (before) await deleteUnusedPictures(filesOf(before)).catch(console.error);
  if (before && before.tavernCharacterCard !== tavernCharacterCard) {
    const { forgetReading } = await import('../memory/forget.ts');
    await forgetReading(`custom-${id}`).catch(console.error);
  }
  return id;
}

/** Deletes the copies of picked pictures, when the character is saved and its draft deleted: that names them too. */
export async function discardPictures(
  character: Pick<CharacterToSave, 'image' | 'backgroundImage' | 'chatBackgroundImage' | 'expressions'>,
): Promise<void> {
  const { image, backgroundImage, chatBackgroundImage, expressions } = character;
  for (const picture of [image, backgroundImage, chatBackgroundImage, ...Object.values(expressions ?? {})]) {
    if (typeof picture === 'object') await discardPicked(picture?.uri ?? '').catch(console.warn);
  }
}

const filesOf = (row: UserCharacterV2) => [
  row.image,
  row.backgroundImage,
  row.chatBackgroundImage,
  row.chatAnimatedBackgroundImage,
];

/** The id of the newest character, and the card that will be stored next. */
async function markOf(card: string): Promise<string> {
  const rows = await (await Database.getInstance()).CHARACTERS.getAllUserCharacters();
  return `${rows.at(-1)?.id ?? 0} ${card}`;
}

/** The id of the character with this mark; undefined if it wasn't stored. */
export async function findSaved(mark: string): Promise<number | undefined> {
  const after = Number.parseInt(mark, 10);
  const card = mark.slice(mark.indexOf(' ') + 1);
  const rows = await (await Database.getInstance()).CHARACTERS.getAllUserCharacters();
  return rows.find(({ id, tavernCharacterCard }) => id > after && tavernCharacterCard === card)?.id;
}

async function saveExpressions(id: number, expressions: Record<string, ImageReference>): Promise<void> {
  try {
    const stored = new Map<string, string | null>();
    for (const [label, image] of Object.entries(expressions)) {
      const name = `custom-${id}-${label}`;
      if (label) stored.set(label, image ? await copyIfUserSelectedImage(image, FOLDER, name) : null);
    }
    if (stored.size) await deleteReplaced(`custom-${id}-`, stored);
  } catch (error) {
    throw new Error(t('Failed to save character expression: {{error}}', { error: translateError(error) }));
  }
}

/**
 * Deletes the previous pictures of changed expressions, whatever their extensions. If an expression was removed, this
 * includes the files that would be shown instead, such as "joy1" for "joy".
 */
async function deleteReplaced(start: string, stored: Map<string, string | null>): Promise<void> {
  const files = await phone.files.list(`${DOCUMENTS}/${FOLDER}`);
  const removed = [...stored].filter(([, path]) => path === null).map(([label]) => label.toLowerCase());
  const replaced = files.filter((file) => {
    const name = file.name.replace(/\.[^.]*$/, '');
    if (!name.toLowerCase().startsWith(start)) return false;
    const label = name.slice(start.length);
    const path = stored.get(label);
    if (!path) return removed.some((other) => isShownFor(other, label.toLowerCase()));
    return path.startsWith(`${FOLDER}/${name}.`) && path !== `${FOLDER}/${file.name}`;
  });
  await Promise.all(replaced.map((file) => phone.files.delete(file.path)));
}
