import { readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { builtAt, isBuilt } from './build.mjs';
import { isInstalled, project } from './install.mjs';

/** Each running device has a file here: its name begins with the port, its content is the process id. */
const running = `${project}dist/running`;

/** The id of a running process whose version is outdated, or will be after this start. */
export async function earlierVersion() {
  const willChange = !isInstalled() || !isBuilt();
  for (const name of unlessRefused(() => readdirSync(running)) ?? []) {
    const file = `${running}/${name}`;
    const mark = unlessRefused(() => ({ ...statSync(file), pid: Number(readFileSync(file, 'utf8')) }));
    if (!mark) continue;
    const isOwn = !process.getuid || mark.uid === process.getuid();
    if (!(await isRunning(Number.parseInt(name, 10), mark.pid))) unlessRefused(() => rmSync(file));
    else if (willChange || (isOwn && mark.mtimeMs < builtAt())) return mark.pid;
  }
  return undefined;
}

/** Undefined for files that are gone or belong to another user. */
function unlessRefused(read) {
  try {
    return read();
  } catch {
    return undefined;
  }
}

/** Whether this process is still there, and the device that answers. A timeout counts too, because it may be busy. */
async function isRunning(port, pid) {
  if (!isAlive(pid)) return false;
  const answer = await fetch(`http://127.0.0.1:${port}/phone`, { signal: AbortSignal.timeout(3000) }).catch(
    (error) => error,
  );
  if (!answer.ok) return answer.name === 'TimeoutError';
  // Earlier versions don't name their process.
  return Number(answer.headers.get('x-veyra-process') ?? pid) === pid;
}

function isAlive(pid) {
  try {
    return pid > 0 && process.kill(pid, 0);
  } catch ({ code }) {
    // It belongs to another user.
    return code === 'EPERM';
  }
}
