import { existsSync } from 'node:fs';
import { build } from './build.mjs';
import { install, run } from './install.mjs';

const chromium = process.env.CHROMIUM ?? '/usr/bin/chromium';

install();
run('npx', ['tsc']);
run('npx', ['biome', 'check']);
run('node', ['tools/check-rooms.mjs']);
run('npx', ['tsx', 'tools/texts/checkTexts.ts']);
await build();
const journeys = existsSync(chromium);
if (!journeys) {
  console.log(`No browser at ${chromium}, so the journeys are left out: install Chromium or set CHROMIUM to its path.`);
}
run('npx', ['vitest', 'run', ...(journeys ? [] : ['--project', 'node', '--project', 'ui']), ...process.argv.slice(2)]);
