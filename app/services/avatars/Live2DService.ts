import { phone } from '../../../phone/ports/phone.ts';
import { LIVE2D_APP_DATA_PATH, TEMPORARY } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import {
  copyFolder,
  deleteAllFilesInFolder,
  findInFolderFileNameEndsWith,
  MAX_UNPACKED_BYTES,
} from '../utils/files.ts';
import { dirname, getFilenameWithExtFromPath, lastPart } from '../utils/paths.ts';
import { isRecord } from '../utils/values.ts';
import type { Live2DModel } from './Live2DModel.ts';

const WORK_FOLDER = `${TEMPORARY}/live2d`;
const SETTINGS = '.model3.json';
const EXPRESSION = '.exp3.json';
/** Archives may contain hidden system files. This also excludes "..". */
const HIDDEN = '.';

/** The part of a model's settings file that the app uses. The renderer uses the rest. */
interface ModelSettings {
  FileReferences?: { Expressions?: { Name: string; File: string }[] };
}

/** The stored Live2D models. Each has its own folder. */
export class Live2DService {
  /** Imports the first model of an archive. It replaces a model of the same name, but keeps its settings. */
  static async importLive2DModelFromZip(zipFilePath: string): Promise<void> {
    if (await phone.files.exists(WORK_FOLDER)) await deleteAllFilesInFolder(WORK_FOLDER);
    try {
      await phone.zip.unzip(zipFilePath, WORK_FOLDER, undefined, MAX_UNPACKED_BYTES);
      const settings = (await findVisible('model3.json'))[0];
      if (!settings) throw new Error('No model3.json file found in the zip archive.');
      const name = nameOf(settings);
      await listExpressions(settings);
      await copyFolder(dirname(settings), folderOf(name));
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

/** Writes the expressions into the settings file, with the names of their files. */
async function listExpressions(path: string): Promise<void> {
  const settings = JSON.parse(await phone.files.readText(path)) as ModelSettings;
  if (!isRecord(settings?.FileReferences)) throw new Error('Invalid model3.json file: FileReferences not found.');
  const folder = dirname(path);
  const files = await findVisible(EXPRESSION, folder);
  settings.FileReferences.Expressions = files.map((file) => ({
    Name: lastPart(file).slice(0, -EXPRESSION.length),
    File: file.slice(folder.length),
  }));
  await phone.files.writeText(path, toText(settings));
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
