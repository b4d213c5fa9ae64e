import { build } from './build.mjs';
import { install, run } from './install.mjs';

install();
await build();
run('npx', ['tsx', 'tools/bench/benchAll.ts', ...process.argv.slice(2)]);
