import type { PickedFile } from '../../../../phone/ports/documents.ts';
import { EVENT_REFRESH_CHARACTERS } from '../../../config/channels.ts';
import { t } from '../../../i18n/translation.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import { isConfirmed, tell, translateError } from '../../utils/alerts.ts';
import { getFilenameFromPath } from '../../utils/paths.ts';
import { discardPicked } from '../../utils/pickedImages.ts';
import { parseTavernCard } from '../characterCards.ts';
import { isUsableName } from '../editor/checks.ts';
import { DEFAULT_CHARACTER_OPTIONS, saveCharacter } from '../savedCharacters.ts';
import { NO_CARD, readTavernPNG } from './readTavernPNG.ts';
import { withImportTags } from './withImportTags.ts';

interface Options {
  /** Gets a status text; null at the end. */
  onProgress: (text: string | null) => void;
  /** Ids for each new character, separated by ",". */
  agentIds?: string | null;
  referenceDocIds?: string | null;
  /** The character in the open editor. Passed on with the event. */
  characterId?: number;
}

const WARNING =
  'You are importing multiple TavernPNGs. Veyra will automatically create a new character for each one. If any fail to import, the name of the file will be shown at the end.';

/** Creates a character from each picture, after a question. Returns false if the user cancels. */
export async function importTavernPNGs(files: readonly PickedFile[], options: Options): Promise<boolean> {
  const { onProgress, characterId = 0 } = options;
  if (!(await isConfirmed('Warning', WARNING, { text: 'Continue' }))) return false;
  const failures: string[] = [];
  for (const [done, file] of files.entries()) {
    onProgress(t('Importing multiple TavernPNGs... {{done}} of {{all}}', { done, all: files.length }));
    try {
      await importTavernPNG(file, options);
      await discardPicked(file.uri).catch(console.warn);
    } catch (error) {
      failures.push(`${file.name}: ${translateError(error)}`);
    }
  }
  onProgress(null);
  if (!failures.length) tell('Success', 'All files imported successfully!');
  else tell('Error', 'Some files failed to import: \n\n{{failures}}', { failures: failures.join('\n') });
  deviceEvents.emit(EVENT_REFRESH_CHARACTERS, [characterId]);
  return true;
}

/** Stores the character of one picture, and returns its row id. Without a usable name it gets that of the file. */
async function importTavernPNG(
  { name, uri }: PickedFile,
  { agentIds = null, referenceDocIds = null }: Pick<Options, 'agentIds' | 'referenceDocIds'>,
): Promise<number> {
  const card = await readTavernPNG(uri);
  if (card === null) throw new Error(NO_CARD);
  const { data } = parseTavernCard(card);
  return saveCharacter({
    ...DEFAULT_CHARACTER_OPTIONS,
    name: [data.name, getFilenameFromPath(name)].find(isUsableName) ?? name,
    description: data.description,
    personality: data.personality,
    scenario: data.scenario,
    image: { uri },
    backgroundImage: { uri },
    chatBackgroundImage: { uri },
    creator: data.creator,
    greetings: data.alternate_greetings,
    tags: withImportTags(data.tags).map((tag) => tag.toLowerCase()),
    source: data.source ?? '',
    unused: data.unused,
    voice: null,
    enableToolkit: false,
    agentIds,
    referenceDocIds,
  });
}
