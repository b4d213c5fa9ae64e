import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { oneAtATime } from './oneAtATime.mjs';

export const project = fileURLToPath(new URL('..', import.meta.url));
const mark = `${project}node_modules/.installed`;
const WITHOUT_TESTS = ' without tests';
/** Ends npm when this process is killed, because the next start installs again. */
const ENDS_WITH_US = "--import=data:text/javascript,process.on('disconnect',process.exit);process.channel?.unref()";
const NO_NETWORK = /\b(EAI_AGAIN|ENOTFOUND|ENETUNREACH|EHOSTUNREACH|ECONNREFUSED|ETIMEDOUT|ERR_SOCKET_TIMEOUT)\b/;
const OFFLINE =
  'Veyra must be installed over the internet, and nobody answers there. Connect this computer and start again.';

/** Installs the packages of package-lock.json if they aren't installed yet. Without `tests`, only those for a start. */
export async function install({ tests = false } = {}) {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19)) {
    console.error(`Veyra needs Node.js 20.19 or newer; this is ${process.versions.node}.`);
    process.exit(1);
  }
  if (isInstalled(tests)) return;
  await oneAtATime(async () => {
    if (isInstalled(tests)) return;
    console.log('Installing what Veyra needs. This takes a minute or two, the first time only.');
    rmSync(mark, { force: true });
    const quiet = ['--no-audit', '--no-fund', '--no-update-notifier', '--loglevel=error'];
    // Without a network npm would retry for over a minute. Its cache may be enough.
    const isOffline = NO_NETWORK.test(await npm('ping', '--fetch-retries=0', '--fetch-timeout=10000', ...quiet));
    const only = [...(tests ? [] : ['--omit=dev']), ...(isOffline ? ['--offline'] : [])];
    const errors = await npm('ci', ...only, ...quiet);
    if (errors) {
      console.error(isOffline ? OFFLINE : errors);
      process.exit(1);
    }
    writeFileSync(mark, wanted() + (tests ? '' : WITHOUT_TESTS));
  });
}

export function isInstalled(tests = false) {
  const installed = existsSync(mark) ? readFileSync(mark, 'utf8') : '';
  return (installed === wanted() || (!tests && installed === wanted() + WITHOUT_TESTS)) && isWhole();
}

/** Identifies the installation. Includes Node's version, because some packages contain native code. */
const wanted = () =>
  createHash('sha256')
    .update(readFileSync(`${project}package-lock.json`))
    .update(process.version)
    .digest('hex');

/** Whether all installed packages still exist. */
function isWhole() {
  const list = `${project}node_modules/.package-lock.json`;
  if (!existsSync(list)) return false;
  return Object.keys(JSON.parse(readFileSync(list, 'utf8')).packages).every((folder) => existsSync(project + folder));
}

/** Returns npm's error output, or "" on success. */
export async function npm(...args) {
  // Runs npm's script directly, because Windows can start the command only through a shell.
  const scripts = [process.env.npm_execpath ?? '', join(dirname(process.execPath), 'node_modules/npm/bin/npm-cli.js')];
  const script = scripts.find((file) => basename(file) === 'npm-cli.js' && existsSync(file));
  const [command, ...first] = script ? [process.execPath, script] : ['npm'];
  const child = spawn(command, [...first, ...args], {
    cwd: project,
    stdio: ['inherit', 'inherit', 'pipe', 'ipc'],
    // Skips the large files for graphics cards.
    env: {
      ...process.env,
      ONNXRUNTIME_NODE_INSTALL: 'skip',
      NODE_OPTIONS: `${process.env.NODE_OPTIONS ?? ''} ${ENDS_WITH_US}`,
    },
  });
  let errors = '';
  child.stderr.on('data', (text) => {
    errors += text;
  });
  const status = await new Promise((resolve) => {
    child.on('close', resolve).on('error', ({ message }) => {
      errors += message;
      resolve(1);
    });
  });
  return status === 0 ? '' : errors || `npm ended with ${status}`;
}

/** Runs a Node program. Exits if it fails. */
export function run(program, ...args) {
  const { status } = spawnSync(process.execPath, [program, ...args], { cwd: project, stdio: 'inherit' });
  if (status !== 0) process.exit(status ?? 1);
}

/** The same for a program in TypeScript. */
export const runTs = (...args) => run('node_modules/tsx/dist/cli.mjs', ...args);
