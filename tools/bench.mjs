import { build } from './build.mjs';
import { install, run } from './install.mjs';

install();
await build();
for (const program of ['benchAll', 'memories/benchMemories']) {
  run('npx', ['tsx', `tools/bench/${program}.ts`, ...process.argv.slice(2)]);
}
