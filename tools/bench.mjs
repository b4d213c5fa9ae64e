import { build } from './build.mjs';
import { install, runTs } from './install.mjs';

await install({ tests: true });
await build();
for (const program of ['benchAll', 'memories/benchMemories']) {
  runTs(`tools/bench/${program}.ts`, ...process.argv.slice(2));
}
