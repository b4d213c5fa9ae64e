import { mkdir, open, readFile, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { DeviceContext } from '../context.ts';
import { missing } from './places.ts';

/** A small record that a port keeps over restarts, outside the app's folders. */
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
  let last: Promise<void> = Promise.resolve();
  context.onClose(() => last.catch(() => {}));

  const write = async () => {
    const text = JSON.stringify(state.value);
    if (text === written) return;
    await writeFile(file, text);
    written = text;
  };
  const state: SavedState<Value> = {
    value: written === undefined ? initial : await parse(file, written, initial),
    save() {
      last = last.catch(() => {}).then(write);
      return last;
    },
  };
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

async function writeFile(file: string, text: string): Promise<void> {
  const growing = `${file}.new`;
  try {
    const handle = await open(growing, 'w', 0o600);
    try {
      await handle.writeFile(text);
      await handle.sync();
    } finally {
      await handle.close();
    }
    await rename(growing, file);
  } catch (error) {
    await rm(growing, { force: true });
    throw missing(error, file);
  }
}
