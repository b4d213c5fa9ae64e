import { readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { satisfies } from '@renovatebot/pep440';
import { unpack } from '../../zip/unpack.ts';
import type { PackageIndex, Wheel } from './PackageIndex.ts';
import { type Requirement, requirementsOf } from './requirements.ts';

export interface FetchedPackage extends Wheel {
  /** The folder with its unpacked files. */
  folder: string;
  /** The name of its metadata folder. */
  facts: string;
  metadata: string;
}

/** Downloads a package and its dependencies and unpacks them into temporary folders. Returns them by name. */
export async function fetchAll(
  wanted: Requirement,
  index: PackageIndex,
  workFolder: string,
  report: (line: string) => void,
): Promise<Map<string, FetchedPackage>> {
  const found = new Map<string, FetchedPackage>();
  const limits = new Map<string, string>();
  const followed = new Set<string>();
  const queue: Requirement[] = [wanted];
  // The loop adds further entries to the queue.
  for (const { name, extras, specifiers } of queue) {
    limits.set(name, [limits.get(name), specifiers].filter(Boolean).join(', '));
    let known = found.get(name);
    if (!known || !satisfies(known.version, specifiers, { prereleases: true })) {
      const wheel = await index.find(name, limits.get(name) ?? '');
      report(`Downloading ${wheel.fileName}`);
      known = await fetchOne(wheel, index, join(workFolder, `${name}-${wheel.version}`));
      found.set(name, known);
    }
    const key = `${known.fileName} ${extras.toSorted()}`;
    if (!followed.has(key)) queue.push(...requirementsOf(known.metadata, extras));
    followed.add(key);
  }
  return found;
}

async function fetchOne(wheel: Wheel, index: PackageIndex, folder: string): Promise<FetchedPackage> {
  const archive = `${folder}.whl`;
  await writeFile(archive, await index.fetch(wheel));
  await unpack(archive, folder);
  const names = await readdir(folder);
  // Contains command line programs and similar files.
  for (const name of names) if (name.endsWith('.data')) await rm(join(folder, name), { recursive: true });
  const facts = names.find((name) => name.endsWith('.dist-info'));
  if (!facts) throw new Error(`${wheel.fileName} is not a Python package.`);
  return { ...wheel, folder, facts, metadata: await readFile(join(folder, facts, 'METADATA'), 'utf8') };
}
