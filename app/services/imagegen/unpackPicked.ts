import type { PickedFile } from '../../../phone/ports/documents.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { TEMPORARY } from '../../config/folders.ts';
import { modelFolder, SD_FOLDER } from './modelFolder.ts';

const AWAKE = 'image model import';
/** Files of networks, for whatever engine. */
const NETWORK = /\.(onnx|bin|mnn|dlc|tflite|safetensors)$/i;

interface UnpackedModel {
  /** Of the archive, in bytes. */
  size: number;
  /** It has the form that a computer needs. */
  runsHere: boolean;
}

/** Puts the files of a picked archive in a model's place. What is there already goes only when they are whole. */
export async function unpackPicked(
  file: PickedFile,
  id: string,
  onPercent: (percent: number) => void,
): Promise<UnpackedModel> {
  const copy = `${TEMPORARY}/${crypto.randomUUID()}.zip`;
  const unpacked = `${copy}.unpacked`;
  try {
    await phone.awake.hold(AWAKE);
    await phone.files.copy(file.uri, copy);
    const { size } = await phone.files.stat(copy);
    await phone.zip.unzip(copy, unpacked, (fraction) => onPercent(Math.round(100 * fraction)));
    if (!(await holdsNetwork(unpacked))) throw new Error('There is no image model in this archive.');
    const runsHere = await hasOnnxFiles(unpacked);
    await phone.files.makeFolder(SD_FOLDER);
    await phone.files.move(unpacked, modelFolder(id));
    return { size, runsHere };
  } finally {
    await Promise.all([phone.files.delete(copy), phone.files.delete(unpacked), phone.awake.release(AWAKE)]);
  }
}

async function holdsNetwork(folder: string): Promise<boolean> {
  for (const { name, path, isFolder } of await phone.files.list(folder)) {
    if (isFolder ? await holdsNetwork(path) : NETWORK.test(name)) return true;
  }
  return false;
}

/** In the folder itself, or in the one that it holds. */
async function hasOnnxFiles(folder: string): Promise<boolean> {
  const folders = (await phone.files.list(folder)).filter(({ isFolder }) => isFolder).map(({ path }) => path);
  const found = await Promise.all([folder, ...folders].map((path) => phone.files.exists(`${path}/unet/model.onnx`)));
  return found.includes(true);
}
