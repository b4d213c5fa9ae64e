import { phone } from '../../../phone/ports/phone.ts';
import {
  type ArchivePart,
  archiveSource,
  CHAT_MODELS,
  type Licence,
  type PackedFolder,
  type PublicFile,
} from '../../config/downloads.ts';
import { DOCUMENTS, MODEL_LOCAL_FILE_PATH_BASE } from '../../config/folders.ts';
import { APP_DATA_URL_BASE, DOWNLOAD_STORE } from '../../config/services.ts';
import { dirname, getFilenameWithExtFromPath } from '../utils/paths.ts';

/** One file to fetch, and where it goes. */
export interface DownloadFile extends PublicFile {
  destination: string;
  /** From a server of the user's own, which may bring its hashes along. */
  isOwn?: boolean;
}

/** Hears how much of the work on fetched files is done. */
export type OnProgress = (fraction: number) => void;

const archivePath = (name: string, folder = DOCUMENTS) => `${folder}/${name}.zip`;

/** Where the parts of an archive gather until they are packed. */
const partsFolder = (name: string, folder: string) => `${folder}/${name}.parts`;

/** A chat model by its task id, the address that it has on the model download host. */
export function modelFile(link: string): DownloadFile {
  const name = getFilenameWithExtFromPath(link);
  const destination = `file://${MODEL_LOCAL_FILE_PATH_BASE}${name}`;
  if (DOWNLOAD_STORE) return { url: link, destination, isOwn: true };
  const source = CHAT_MODELS[name];
  if (!source) throw new Error(`Nobody offers the model ${name}.`);
  return { url: source.url, sha256: source.sha256, destination };
}

/** Terms that bind whoever uses the model. */
export const licenceOf = (link: string) => CHAT_MODELS[getFilenameWithExtFromPath(link)]?.licence;

/** Terms that bind whoever uses what an archive brings. */
export const licencesOfArchive = (name = ''): readonly Licence[] => archiveSource(name)?.licences ?? [];

/** Whether the data of an archive can be had at all. A server that doesn't answer may do so later. */
export async function isArchiveAvailable(name: string): Promise<boolean> {
  if (!APP_DATA_URL_BASE) return archiveSource(name) !== undefined;
  const question = phone.http.request({ method: 'HEAD', url: `${APP_DATA_URL_BASE}/${name}.zip` });
  return question.then(
    ({ status }) => status !== 404,
    () => true,
  );
}

/** What must be fetched for an archive: itself, or its parts. */
export function archiveFiles(name: string, folder = DOCUMENTS): DownloadFile[] {
  const destination = archivePath(name, folder);
  if (APP_DATA_URL_BASE) return [{ url: `${APP_DATA_URL_BASE}/${name}.zip`, destination, isOwn: true }];
  const source = archiveSource(name);
  if (!source) throw new Error("Its data isn't available yet.");
  if ('url' in source) return [{ ...source, destination }];
  if ('folders' in source) return packedFolders(name, folder);
  return source.parts.map((part, index) => ({
    url: part.url,
    sha256: part.sha256,
    destination: partPath(part, index, partsFolder(name, folder)),
  }));
}

/** The folders that an archive comes as, each packed by itself; none for another kind of archive. */
export function packedFolders(name: string, folder = DOCUMENTS): (PackedFolder & DownloadFile)[] {
  const source = APP_DATA_URL_BASE ? undefined : archiveSource(name);
  return (source && 'folders' in source ? source.folders : []).map((packed) => ({
    ...packed,
    destination: `${partsFolder(name, folder)}/${packed.folder}.tar.bz2`,
  }));
}

function partPath(part: ArchivePart, index: number, folder: string): string {
  if ('path' in part) return `${folder}/content/${part.path}`;
  return `${folder}/${index}.${'members' in part ? 'zip' : 'safetensors'}`;
}

/** Downloads make no folders. */
export async function makeFoldersFor(files: readonly DownloadFile[]): Promise<void> {
  const folders = new Set(files.map((file) => dirname(file.destination)));
  await Promise.all([...folders].map((folder) => phone.files.makeFolder(folder)));
}

/**
 * Gives the path of a fetched archive: checked, and put together if it came in parts. Nothing when it holds no file.
 * Whoever was interrupted calls it again.
 */
export async function prepareArchive(
  name: string,
  folder = DOCUMENTS,
  onProgress?: OnProgress,
): Promise<string | undefined> {
  const files = archiveFiles(name, folder);
  const archive = archivePath(name, folder);
  if (!files.length) return undefined;
  if (files[0]?.destination === archive) await checkFile(files[0]);
  else if (!(await phone.files.exists(archive))) {
    await phone.zip.zip(await gatherParts(name, folder, onProgress), archive);
  }
  await phone.files.delete(partsFolder(name, folder));
  return archive;
}

/** Whether an archive, or a part of it, still lies where it was downloaded. */
export async function isArchiveLeft(name: string): Promise<boolean> {
  return (await phone.files.exists(archivePath(name))) || phone.files.exists(partsFolder(name, DOCUMENTS));
}

/** With whatever came of its parts. */
export async function discardArchive(name: string, folder = DOCUMENTS): Promise<void> {
  await Promise.all([archivePath(name, folder), partsFolder(name, folder)].map((path) => phone.files.delete(path)));
}

/** The checked parts of an archive, in one folder. */
export async function gatherParts(name: string, folder = DOCUMENTS, onProgress?: OnProgress): Promise<string> {
  for (const file of archiveFiles(name, folder)) await checkFile(file);
  const gathered = partsFolder(name, folder);
  const source = archiveSource(name);
  for (const [index, part] of (source && 'parts' in source ? source.parts : []).entries()) {
    const fetched = partPath(part, index, gathered);
    if ('members' in part) await takeMembers(part.members, fetched, gathered);
    if ('classifier' in part) await makeClassifier(fetched, `${gathered}/content/${part.classifier}`, onProgress);
  }
  return `${gathered}/content`;
}

async function makeClassifier(weights: string, model: string, onProgress?: OnProgress): Promise<void> {
  await phone.files.makeFolder(dirname(model));
  await phone.onnx.convertClassifier(weights, model, onProgress);
}

async function takeMembers(members: Record<string, string>, archive: string, gathered: string): Promise<void> {
  const unpacked = await phone.zip.unzip(archive, `${gathered}/unpacked`);
  for (const [member, path] of Object.entries(members)) {
    const target = `${gathered}/content/${path}`;
    await phone.files.makeFolder(dirname(target));
    await phone.files.move(`${unpacked}/${member}`, target);
  }
  await phone.files.delete(unpacked);
}

/** Fails, and takes the file away, when it isn't the one that was recorded. */
export async function checkFile(file: DownloadFile): Promise<void> {
  const expected = file.isOwn ? await hashFromServer(file.url) : file.sha256;
  if (!expected || (await phone.files.sha256(file.destination)) === expected.toLowerCase()) return;
  await phone.files.delete(file.destination);
  throw new Error('The downloaded file is damaged. Please download it again.');
}

/** A server of the user's own may keep the hash of a file beside it, under the same name with ".sha256". */
async function hashFromServer(url: string): Promise<string | undefined> {
  try {
    const { ok, body } = await phone.http.request({ url: `${url}.sha256` });
    return ok ? /^[0-9a-f]{64}\b/i.exec(body.trim())?.[0] : undefined;
  } catch (error) {
    console.warn(`No hash for ${url}:`, error);
    return undefined;
  }
}
