import { mkdir, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { inTurn } from '../../ports/inTurn.ts';
import type { DeviceContext } from '../context.ts';
import { fileError } from './AppPaths.ts';
import { rename } from './rename.ts';
import { writeWhole } from './writeWhole.ts';

/** A small JSON file in which a port keeps its state, outside the app's folders. */
export interface SavedState<Value> {
  value: Value;
  /** Writes the current `value` if it has changed. Resolves when it is on disk. */
  save(): Promise<void>;
  /** Makes a change and saves it. If that fails, such as on a full disk, the function that `make` returns takes it back. */
  change(make: () => () => void): Promise<void>;
}

/** Begins anew if the file is damaged: if it is no JSON, or `isUsable` returns false or throws for it. */
export async function savedState<Value>(
  context: DeviceContext,
  name: string,
  initial: Value,
  isUsable: (saved: Value) => boolean = () => true,
): Promise<SavedState<Value>> {
  const file = join(context.config.dataFolder, 'state', `${name}.json`);
  await mkdir(dirname(file), { recursive: true, mode: 0o700 });
  let written = await readFile(file, 'utf8').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return undefined;
    throw error;
  });

  const write = async () => {
    const text = JSON.stringify(state.value);
    if (text === written) return;
    await writeWhole(file, text).catch((error) => {
      throw fileError(error, file);
    });
    written = text;
  };
  const state: SavedState<Value> = {
    value: written === undefined ? initial : await parse(file, written, initial, isUsable),
    save: () => inTurn(file, write),
    change: (make) =>
      inTurn(file, async () => {
        const takeBack = make();
        await write().catch((error) => {
          takeBack();
          throw error;
        });
      }),
  };
  context.onClose(() => inTurn(file, () => {}));
  return state;
}

async function parse<Value>(
  file: string,
  text: string,
  initial: Value,
  isUsable: (saved: Value) => boolean,
): Promise<Value> {
  try {
    const saved: unknown = JSON.parse(text);
    const isSameKind = typeof saved === 'object' && saved && Array.isArray(saved) === Array.isArray(initial);
    const value = (Array.isArray(saved) ? saved : { ...initial, ...(saved as object) }) as Value;
    if (isSameKind && isUsable(value)) return value;
  } catch {
    // Told below.
  }
  console.error(`${file} is damaged. It is kept as ${file}.damaged, and a new one begins.`);
  await rename(file, `${file}.damaged`);
  return initial;
}
