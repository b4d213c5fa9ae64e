import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, delimiter, dirname, join } from 'node:path';
import { isatty } from 'node:tty';
import { fileURLToPath } from 'node:url';
import { oneAtATime } from './oneAtATime.mjs';

export const project = fileURLToPath(new URL('..', import.meta.url));
const mark = `${project}node_modules/.installed`;
const WITHOUT_TESTS = ' without tests';
/** Ends npm when this process is killed, because the next start installs again. */
const ENDS_WITH_US = "--import=data:text/javascript,process.on('disconnect',process.exit);process.channel?.unref()";
/** Windows calls it "Path". */
const PATH = Object.keys(process.env).find((name) => /^path$/i.test(name)) ?? 'PATH';
const NO_NETWORK = /\b(EAI_AGAIN|ENOTFOUND|ENETUNREACH|EHOSTUNREACH|ECONNREFUSED|ETIMEDOUT|ERR_SOCKET_TIMEOUT)\b/;
const OFFLINE =
  'Veyra must be installed over the internet, and nobody answers there. Connect this computer and start again.';

/**
 * Started with nohup or as a service, so a closed terminal must end nothing. Node forgets that nohup has switched its
 * signal off: what is started gets a session of its own.
 */
export const detached = process.platform !== 'win32' && ![0, 1, 2].some((stream) => isatty(stream));

/** Installs the packages of package-lock.json if they aren't installed yet. Without `tests`, those for a start do. */
export async function install({ tests = false } = {}) {
  const obstacle = whyNotHere(process.versions.node, project);
  if (obstacle) {
    console.error(obstacle);
    process.exit(1);
  }
  if (isInstalled(tests)) return;
  await oneAtATime(async () => {
    if (isInstalled(tests)) return;
    console.log('Installing what Veyra needs. This takes a minute or two, the first time only.');
    rmSync(mark, { force: true });
    // Who works on Veyra keeps the packages for it.
    const all = tests || existsSync(`${project}node_modules/vitest`);
    const quiet = ['--no-audit', '--no-fund', '--no-update-notifier', '--loglevel=error'];
    // Without a network npm would retry for over a minute. Its cache may be enough.
    const isOffline = NO_NETWORK.test(await npm('ping', '--fetch-retries=0', '--fetch-timeout=10000', ...quiet));
    const only = [...(all ? [] : ['--omit=dev']), ...(isOffline ? ['--offline'] : [])];
    const errors = await npm('ci', ...only, ...quiet);
    if (errors) {
      console.error(isOffline ? OFFLINE : [errors, ...whyNotCompiled(errors, project)].join('\n'));
      process.exit(1);
    }
    writeFileSync(mark, wanted() + (all ? '' : WITHOUT_TESTS));
  });
}

/** What keeps Veyra from running with this version of Node.js, or in this folder. */
export function whyNotHere(version, folder) {
  // The same as in package.json. Node.js 21, and 22 at its beginning, can't load the builder.
  const [major = 0, minor = 0, patch = 0] = version.split('.').map(Number);
  const isLate20 = major === 20 && minor * 100 + patch >= 1904;
  const isLate22 = major === 22 && minor >= 12;
  if (!isLate20 && !isLate22 && major < 23) return `Veyra needs Node.js 24; this is ${version}.`;
  return wrongSign(isReadable(folder) ? /[#?$]/ : /[#?$%]/, folder)[0];
}

/** The package that reads messages for agents takes its folder for an address, where "%20" is a space. */
function isReadable(folder) {
  try {
    return Boolean(fileURLToPath(`file://${folder}`));
  } catch {
    return false;
  }
}

/** Where a package has no ready-made native code, "make" compiles it, and doesn't quote the folder. */
export const whyNotCompiled = (errors, folder) =>
  errors.includes('`make` failed') ? wrongSign(/[()&;|<>'"`]/, folder) : [];

const wrongSign = (signs, folder) =>
  (signs.exec(folder) ?? []).map(
    (sign) => `Veyra can't be built in a folder with "${sign}" in its path. Rename it: ${folder}`,
  );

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
  const beside = ['node_modules', '../lib/node_modules'].map((folder) =>
    join(dirname(process.execPath), folder, 'npm/bin/npm-cli.js'),
  );
  const scripts = [process.env.npm_execpath ?? '', ...beside];
  const script = scripts.find((file) => basename(file) === 'npm-cli.js' && existsSync(file));
  const [command, ...first] = script ? [process.execPath, script] : ['npm'];
  // A project in a folder above this one may have workspaces.
  const child = spawn(command, [...first, '--no-workspaces', ...args], {
    cwd: project,
    // Node.js crashes at its end if the terminal was closed meanwhile, so npm gets none.
    stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
    detached,
    // Skips the large files for graphics cards.
    env: {
      ...process.env,
      // What npm runs must find this Node.js, not another one, for which it would install the wrong native code.
      [PATH]: `${dirname(process.execPath)}${delimiter}${process.env[PATH] ?? ''}`,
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
