import { mkdir, open, readFile, rename } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { DeviceContext } from '../context.ts';

/** A small record that a port keeps over restarts, outside the app's folders. */
export interface SavedState<Value> {
  value: Value;
  /** Writes `value` as it stands now; done when it is on disk. */
  save(): Promise<void>;
}

export async function savedState<Value>(
  context: DeviceContext,
  name: string,
  initial: Value,
): Promise<SavedState<Value>> {
  const file = join(context.config.dataFolder, 'state', `${name}.json`);
  await mkdir(dirname(file), { recursive: true, mode: 0o700 });
  let last: Promise<void> = Promise.resolve();
  context.onClose(() => last.catch(() => {}));
  const state: SavedState<Value> = {
    value: await read(file, initial),
    save() {
      last = last.catch(() => {}).then(() => write(file, JSON.stringify(state.value)));
      return last;
    },
  };
  return state;
}

async function read<Value>(file: string, initial: Value): Promise<Value> {
  const text = await readFile(file, 'utf8').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return undefined;
    throw error;
  });
  if (text === undefined) return initial;
  try {
    return JSON.parse(text) as Value;
  } catch {
    console.error(`${file} is damaged. It is kept as ${file}.damaged, and a new one begins.`);
    await rename(file, `${file}.damaged`);
    return initial;
  }
}

async function write(file: string, text: string): Promise<void> {
  const growing = `${file}.new`;
  const handle = await open(growing, 'w', 0o600);
  await handle.writeFile(text);
  await handle.sync().finally(() => handle.close());
  await rename(growing, file);
}
