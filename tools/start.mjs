import { build } from './build.mjs';
import { earlierVersion } from './earlierVersion.mjs';
import { detached, install } from './install.mjs';

// The terminal may be closed while Veyra is installed or built.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
if (detached) process.on('SIGHUP', () => {});

const pid = await earlierVersion();
if (pid) {
  const end = process.platform === 'win32' ? `taskkill /F /PID ${pid}` : `kill ${pid}`;
  console.error('An earlier version of Veyra is still running, and needs its files.');
  console.error(`End it with Ctrl+C where it was started, or with "${end}". Then start again.`);
  process.exit(1);
}
await install();
await build();
await import('../dist/device/main.js');
