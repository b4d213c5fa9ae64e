import type { PickedFile } from '../../../phone/ports/documents.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { TEMPORARY } from '../../config/folders.ts';
import { modelFolder, SD_FOLDER } from './imageModelFolder.ts';

const WAKE_LOCK = 'image model import';
/** Model files of any engine. */
const MODEL_FILE = /\.(onnx|bin|mnn|dlc|tflite|safetensors)$/i;

interface UnpackedModel {
  /** Size of the archive in bytes. */
  size: number;
  /** The model runs on computers. */
  runsHere: boolean;
}

/** Installs a model from a picked archive. An existing model is replaced only when the new one is complete. */
export async function importModelArchive(
  file: PickedFile,
  id: string,
  onPercent: (percent: number) => void,
): Promise<UnpackedModel> {
  const copy = `${TEMPORARY}/${crypto.randomUUID()}.zip`;
  const unpacked = `${copy}.unpacked`;
  try {
    await phone.awake.hold(WAKE_LOCK);
    await phone.files.copy(file.uri, copy);
    const { size } = await phone.files.stat(copy);
    await phone.zip.unzip(copy, unpacked, (fraction) => onPercent(Math.round(100 * fraction)));
    if (!(await hasModelFile(unpacked))) throw new Error('There is no image model in this archive.');
    const runsHere = await hasOnnxFiles(unpacked);
    await phone.files.makeFolder(SD_FOLDER);
    await phone.files.move(unpacked, modelFolder(id));
    return { size, runsHere };
  } finally {
    await Promise.all([phone.files.delete(copy), phone.files.delete(unpacked), phone.awake.release(WAKE_LOCK)]);
  }
}

async function hasModelFile(folder: string): Promise<boolean> {
  for (const { name, path, isFolder } of await phone.files.list(folder)) {
    if (isFolder ? await hasModelFile(path) : MODEL_FILE.test(name)) return true;
  }
  return false;
}

/** Looks in the folder and its direct subfolders. */
async function hasOnnxFiles(folder: string): Promise<boolean> {
  const folders = (await phone.files.list(folder)).filter(({ isFolder }) => isFolder).map(({ path }) => path);
  const found = await Promise.all([folder, ...folders].map((path) => phone.files.exists(`${path}/unet/model.onnx`)));
  return found.includes(true);
}
