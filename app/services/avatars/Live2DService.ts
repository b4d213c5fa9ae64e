import { phone } from '../../../phone/ports/phone.ts';
import type { OldLetters } from '../../../phone/ports/zip.ts';
import { LIVE2D_APP_DATA_PATH, TEMPORARY } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import {
  copyFolder,
  deleteAllFilesInFolder,
  findInFolderFileNameEndsWith,
  MAX_UNPACKED_BYTES,
} from '../utils/files.ts';
import { dirname, getFilenameWithExtFromPath, join, lastPart } from '../utils/paths.ts';
import { isRecord } from '../utils/values.ts';
import type { Live2DModel } from './Live2DModel.ts';

const WORK_FOLDER = `${TEMPORARY}/live2d`;
const SETTINGS = '.model3.json';
const EXPRESSION = '.exp3.json';
/** Archives may contain hidden system files. This also excludes "..". */
const HIDDEN = '.';

/** The part of a model's settings file that the app uses. The renderer uses the rest. */
interface ModelSettings {
  FileReferences?: {
    Moc?: string;
    Textures?: string[];
    Physics?: string;
    Pose?: string;
    Motions?: Record<string, { File?: string }[]>;
    Expressions?: { Name: string; File: string }[];
  };
}

/** The stored Live2D models. Each has its own folder. */
export class Live2DService {
  /**
   * Imports the first model of an archive. It replaces a model of the same name, but keeps its settings. `mayReplace` is
   * asked before that; false when it says no.
   */
  static async importLive2DModelFromZip(
    zipFilePath: string,
    mayReplace: (name: string) => Promise<boolean> = async () => true,
  ): Promise<boolean> {
    try {
      // The letters are right if the model's files have the names that its settings give them.
      const settings = await unpackModel(zipFilePath, 'cp437').catch((first) =>
        unpackModel(zipFilePath, 'shift_jis').catch((second) => {
          const isJapanese = lackOf(second) < lackOf(first);
          const error = isJapanese ? second : first;
          if (!(error instanceof MissingFiles) || error.isFatal) throw error;
          return unpackModel(zipFilePath, isJapanese ? 'shift_jis' : 'cp437', true);
        }),
      );
      const name = nameOf(settings);
      if ((await phone.files.exists(folderOf(name))) && !(await mayReplace(name))) return false;
      await copyFolder(dirname(settings), folderOf(name));
      return true;
    } finally {
      await phone.files.delete(WORK_FOLDER).catch(console.warn);
    }
  }

  /** Skips folders that can't be read. */
  static async getLive2DModels(): Promise<Live2DModel[]> {
    if (!(await phone.files.exists(LIVE2D_APP_DATA_PATH))) return [];
    const folders = (await phone.files.list(LIVE2D_APP_DATA_PATH)).filter(({ isFolder }) => isFolder);
    const models = await Promise.all(
      folders.map(({ name }) =>
        readModel(name).catch((error) => {
          console.error('Error reading folder:', name, error);
          return null;
        }),
      ),
    );
    return models.filter((model) => model !== null);
  }

  static async saveLive2DModelSentimentMap({ name, sentimentsMap }: Live2DModel): Promise<void> {
    await phone.files.writeText(`${folderOf(name)}/sentiment-map.json`, toText(sentimentsMap));
  }

  static async saveLive2DModelConfig({ name, x, y, scale }: Live2DModel): Promise<void> {
    await phone.files.writeText(`${folderOf(name)}/config.json`, toText({ x, y, scale }));
  }

  static async deleteLive2DModel(name: string): Promise<void> {
    if (!(await phone.files.exists(folderOf(name))))
      throw new Error(t('Live2D model {{name}} does not exist.', { name }));
    await phone.files.delete(folderOf(name));
  }
}

const folderOf = (name: string) => `${LIVE2D_APP_DATA_PATH}/${name}`;
const toText = (value: unknown) => JSON.stringify(value, null, 2);

async function findVisible(ending: string, folder = WORK_FOLDER): Promise<string[]> {
  const found = await findInFolderFileNameEndsWith(folder, ending);
  return found.filter((path) => !getFilenameWithExtFromPath(path).startsWith(HIDDEN));
}

/** The model's name, which becomes the name of its folder. */
function nameOf(settings: string): string {
  const file = lastPart(settings);
  if (!file.endsWith(SETTINGS)) throw new Error(t('"{{file}}" does not name its model.', { file }));
  return file.slice(0, -SETTINGS.length);
}

/** Returns the path of the model's settings file. With `mayLack` files may be missing. */
async function unpackModel(archive: string, letters: OldLetters, mayLack = false): Promise<string> {
  if (await phone.files.exists(WORK_FOLDER)) await deleteAllFilesInFolder(WORK_FOLDER);
  await phone.zip.unzip(archive, WORK_FOLDER, undefined, MAX_UNPACKED_BYTES, letters);
  const [path] = await findVisible('model3.json');
  if (!path) throw new Error('No model3.json file found in the zip archive.');
  nameOf(path);
  const folder = dirname(path);
  const text = await phone.files.readText(path);
  // Some systems take accented letters apart in names.
  const readings = [text, text.normalize('NFD'), text.normalize('NFC')].map((written) => readSettings(folder, written));
  const { settings, references, missing } = (await Promise.all(readings)).reduce((best, other) =>
    other.missing.length < best.missing.length ? other : best,
  );
  if (missing.length && !mayLack) throw new MissingFiles(missing, references);
  references.Expressions = (await findVisible(EXPRESSION, folder)).map((file) => ({
    Name: lastPart(file).slice(0, -EXPRESSION.length),
    File: file.slice(folder.length),
  }));
  await phone.files.writeText(path, toText(settings));
  return path;
}

type References = NonNullable<ModelSettings['FileReferences']>;

/** The settings, and which of their files aren't in the folder. */
async function readSettings(folder: string, text: string) {
  const settings = JSON.parse(text) as ModelSettings;
  const references = settings?.FileReferences;
  if (!isRecord(references)) throw new Error('Invalid model3.json file: FileReferences not found.');
  const files = filesOf(references);
  const exist = await Promise.all(files.map((file) => phone.files.exists(join(folder, file))));
  return { settings, references, missing: files.filter((_, index) => !exist[index]) };
}

class MissingFiles extends Error {
  /** Without its other files, such as movements, a figure can still be drawn. */
  readonly isFatal: boolean;

  constructor(
    readonly files: readonly string[],
    { Moc = '', Textures = [] }: References,
  ) {
    super(t('These files are missing: {{files}}', { files: files.join(', ') }));
    this.isFatal = [Moc, ...Textures].some((file) => files.includes(file));
  }
}

/** With the wrong letters more files are missing. */
const lackOf = (error: unknown) => (error instanceof MissingFiles ? error.files.length : Number.POSITIVE_INFINITY);

function filesOf({ Moc, Textures, Physics, Pose, Motions }: References) {
  const motions = Object.values(Motions ?? {}).flatMap((group) => group.map(({ File }) => File));
  return [Moc, ...(Textures ?? []), Physics, Pose, ...motions].flatMap((file) => file || []);
}

async function readModel(name: string): Promise<Live2DModel | null> {
  const folderPath = folderOf(name);
  const settings = await readJson<ModelSettings>(`${folderPath}/${name}${SETTINGS}`);
  if (!settings) return null;
  const config = await readJson<Partial<Pick<Live2DModel, 'x' | 'y' | 'scale'>>>(`${folderPath}/config.json`);
  return {
    name,
    folderPath,
    expressions: (settings.FileReferences?.Expressions ?? []).map(({ Name, File }) => ({ name: Name, file: File })),
    x: config?.x ?? 0,
    y: config?.y ?? 0,
    scale: config?.scale ?? 1,
    sentimentsMap: (await readJson<Record<string, string>>(`${folderPath}/sentiment-map.json`)) ?? {},
  };
}

async function readJson<Content>(path: string): Promise<Content | null> {
  return (await phone.files.exists(path)) ? (JSON.parse(await phone.files.readText(path)) as Content) : null;
}
