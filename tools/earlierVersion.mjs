import { existsSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { builtAt, isBuilt } from './build.mjs';
import { isInstalled, project } from './install.mjs';

/** Each running device has a file here: its name is the port, its content the process id. */
const running = `${project}dist/running`;

/** The id of a running process whose version is outdated, or will be after this start. */
export async function earlierVersion() {
  const willChange = !isInstalled() || !isBuilt();
  for (const port of existsSync(running) ? readdirSync(running) : []) {
    const file = `${running}/${port}`;
    if (!(await answers(port))) rmSync(file, { force: true });
    else if (willChange || statSync(file).mtimeMs < builtAt()) return readFileSync(file, 'utf8');
  }
  return undefined;
}

/** Whether the device still runs. A timeout counts as running, because it may be busy. */
async function answers(port) {
  const answer = await fetch(`http://127.0.0.1:${port}/phone`, { signal: AbortSignal.timeout(3000) }).catch(
    (error) => error,
  );
  return answer.ok ?? answer.name === 'TimeoutError';
}
