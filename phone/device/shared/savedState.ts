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
  /** Writes `value` as it stands now, if it has changed; done when it is on disk. */
  save(): Promise<void>;
}

export async function savedState<Value>(
  context: DeviceContext,
  name: string,
  initial: Value,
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
    value: written === undefined ? initial : await parse(file, written, initial),
    save: () => inTurn(file, write),
  };
  context.onClose(() => inTurn(file, () => {}));
  return state;
}

async function parse<Value>(file: string, text: string, initial: Value): Promise<Value> {
  const saved = readJson(text);
  if (saved && Array.isArray(saved) === Array.isArray(initial)) {
    return (Array.isArray(saved) ? saved : { ...initial, ...saved }) as Value;
  }
  console.error(`${file} is damaged. It is kept as ${file}.damaged, and a new one begins.`);
  await rename(file, `${file}.damaged`);
  return initial;
}

/** Nothing for a text that is neither a record nor a list. */
function readJson(text: string): object | undefined {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === 'object' && value ? value : undefined;
  } catch {
    return undefined;
  }
}
