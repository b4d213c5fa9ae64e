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
import { t } from '../../i18n/translation.ts';
import { dirname, getFilenameWithExtFromPath } from '../utils/paths.ts';

/** A file to download, and its destination. */
export interface DownloadFile extends PublicFile {
  destination: string;
  /** The file comes from the configured server, which may also provide its hash. */
  isOwn?: boolean;
}

/** Gets the progress from 0 to 1. */
export type OnProgress = (fraction: number) => void;

const archivePath = (name: string, folder = DOCUMENTS) => `${folder}/${name}.zip`;

/** Folder for the parts of an archive. */
const partsFolder = (name: string, folder: string) => `${folder}/${name}.parts`;

/** The file of a chat model. `link` is its task id, an address on the download server for models. */
export function modelFile(link: string): DownloadFile {
  const name = getFilenameWithExtFromPath(link);
  const destination = `file://${MODEL_LOCAL_FILE_PATH_BASE}${name}`;
  if (DOWNLOAD_STORE) return { url: link, destination, isOwn: true };
  const source = CHAT_MODELS[name];
  if (!source) throw new Error(t('Nobody offers the model {{name}}.', { name }));
  return { url: source.url, sha256: source.sha256, destination };
}

/** The licence of a chat model. */
export const licenceOf = (link: string) => CHAT_MODELS[getFilenameWithExtFromPath(link)]?.licence;

/** The licences of the data in an archive. */
export const licencesOfArchive = (name = ''): readonly Licence[] => archiveSource(name)?.licences ?? [];

/** Whether an archive can be downloaded. True if the server doesn't answer, because it may answer later. */
export async function isArchiveAvailable(name: string): Promise<boolean> {
  if (!APP_DATA_URL_BASE) return archiveSource(name) !== undefined;
  const question = phone.http.request({ method: 'HEAD', url: `${APP_DATA_URL_BASE}/${name}.zip` });
  return question.then(
    ({ status }) => status !== 404,
    () => true,
  );
}

/** The files to download for an archive: the archive itself, or its parts. */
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

/** For archives that consist of separately packed folders: these folders. Otherwise empty. */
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

/** Downloads don't create folders themselves. */
export async function makeFoldersFor(files: readonly DownloadFile[]): Promise<void> {
  const folders = new Set(files.map((file) => dirname(file.destination)));
  await Promise.all([...folders].map((folder) => phone.files.makeFolder(folder)));
}

/**
 * Checks a downloaded archive, creates it from its parts if necessary, and returns its path. Undefined if it has no
 * files. After an interruption it can be called again.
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
    await phone.zip.zip(await assembleParts(name, folder, onProgress), archive);
  }
  await phone.files.delete(partsFolder(name, folder));
  return archive;
}

/** Whether the downloaded archive, or a part of it, still exists. */
export async function archiveExists(name: string): Promise<boolean> {
  return (await phone.files.exists(archivePath(name))) || phone.files.exists(partsFolder(name, DOCUMENTS));
}

/** Deletes the downloaded archive and its parts. */
export async function discardArchive(name: string, folder = DOCUMENTS): Promise<void> {
  await Promise.all([archivePath(name, folder), partsFolder(name, folder)].map((path) => phone.files.delete(path)));
}

/** Checks the parts of an archive, and collects them in one folder. */
export async function assembleParts(name: string, folder = DOCUMENTS, onProgress?: OnProgress): Promise<string> {
  for (const file of archiveFiles(name, folder)) await checkFile(file);
  const gathered = partsFolder(name, folder);
  const source = archiveSource(name);
  for (const [index, part] of (source && 'parts' in source ? source.parts : []).entries()) {
    const fetched = partPath(part, index, gathered);
    if ('members' in part) await extractMembers(part.members, fetched, gathered);
    if ('classifier' in part) await makeClassifier(fetched, `${gathered}/content/${part.classifier}`, onProgress);
  }
  return `${gathered}/content`;
}

async function makeClassifier(weights: string, model: string, onProgress?: OnProgress): Promise<void> {
  await phone.files.makeFolder(dirname(model));
  await phone.onnx.convertClassifier(weights, model, onProgress);
}

async function extractMembers(members: Record<string, string>, archive: string, gathered: string): Promise<void> {
  const unpacked = await phone.zip.unzip(archive, `${gathered}/unpacked`);
  for (const [member, path] of Object.entries(members)) {
    const target = `${gathered}/content/${path}`;
    await phone.files.makeFolder(dirname(target));
    await phone.files.move(`${unpacked}/${member}`, target);
  }
  await phone.files.delete(unpacked);
}

/** Throws an error and deletes the file if its hash is wrong. */
export async function checkFile(file: DownloadFile): Promise<void> {
  const expected = file.isOwn ? await hashFromServer(file.url) : file.sha256;
  if (!expected || (await phone.files.sha256(file.destination)) === expected.toLowerCase()) return;
  await phone.files.delete(file.destination);
  throw new Error('The downloaded file is damaged. Please download it again.');
}

/** The configured server may have the hash of a file at the same address with ".sha256". */
async function hashFromServer(url: string): Promise<string | undefined> {
  try {
    const { ok, body } = await phone.http.request({ url: `${url}.sha256` });
    return ok ? /^[0-9a-f]{64}\b/i.exec(body.trim())?.[0] : undefined;
  } catch (error) {
    console.warn(`No hash for ${url}:`, error);
    return undefined;
  }
}
