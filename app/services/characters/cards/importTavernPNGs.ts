import type { PickedFile } from '../../../../phone/ports/documents.ts';
import { EVENT_REFRESH_CHARACTERS } from '../../../config/channels.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import { isConfirmed, tell } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { parseTavernCard } from '../characterCards.ts';
import { NOTHING_CHOSEN, saveCharacter } from '../savedCharacters.ts';
import { NO_CARD, readTavernPNG } from './readTavernPNG.ts';
import { withImportTags } from './withImportTags.ts';

interface Options {
  translate?: (text: string) => string;
  /** What is going on; null when it is over. */
  onProgress: (text: string | null) => void;
  /** Lists of ids, joined with ",", that each new character gets. */
  agentIds?: string | null;
  referenceDocIds?: string | null;
  /** Whose editor it was, for those who are told of the new characters. */
  characterId?: number;
}

const WARNING =
  'You are importing multiple TavernPNGs. Veyra will automatically create a new character for each one. If any fail to import, the name of the file will be shown at the end.';

/** Makes a character of each picture, after a word of warning. False when the user would rather not. */
export async function importTavernPNGs(files: readonly PickedFile[], options: Options): Promise<boolean> {
  const { translate = (text) => text, onProgress, characterId = 0 } = options;
  const goOn = { text: translate('Continue') };
  if (!(await isConfirmed(translate('Warning'), translate(WARNING), goOn, translate('Cancel')))) return false;
  const failures: string[] = [];
  for (const [done, file] of files.entries()) {
    onProgress(`${translate('Importing multiple TavernPNGs... ')}${done} of ${files.length}`);
    try {
      await importTavernPNG(file.uri, options);
    } catch (error) {
      failures.push(`${file.name}: ${messageOf(error)}`);
    }
  }
  onProgress(null);
  const [title, message] = failures.length
    ? ['Error', `${translate('Some files failed to import: ')}\n\n${failures.join('\n')}`]
    : ['Success', translate('All files imported successfully!')];
  tell(translate(title), message);
  deviceEvents.emit(EVENT_REFRESH_CHARACTERS, [characterId]);
  return true;
}

/** Stores the character of one picture and gives its row id. */
async function importTavernPNG(
  uri: string,
  { agentIds = null, referenceDocIds = null }: Pick<Options, 'agentIds' | 'referenceDocIds'>,
): Promise<number> {
  const card = await readTavernPNG(uri);
  if (card === null) throw new Error(NO_CARD);
  const { data } = parseTavernCard(card);
  return saveCharacter({
    ...NOTHING_CHOSEN,
    name: data.name,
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
