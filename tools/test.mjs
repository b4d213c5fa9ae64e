import { build } from './build.mjs';
import { install, run, runTs } from './install.mjs';

await install({ tests: true });
run('node_modules/typescript/bin/tsc');
run('node_modules/@biomejs/biome/bin/biome', 'check');
run('tools/check-rooms.mjs');
runTs('tools/texts/checkTexts.ts');
await build();
const { tsImport } = await import('tsx/esm/api');
const { findBrowser } = await tsImport('../phone/device/pages/findBrowser.ts', import.meta.url);
const browser = findBrowser();
if (!browser) {
  console.log('No Chromium, Chrome or Edge was found, so the journeys are left out. CHROMIUM may hold its path.');
}
const projects = browser ? [] : ['--project', 'node', '--project', 'ui'];
run('node_modules/vitest/vitest.mjs', 'run', ...projects, ...process.argv.slice(2));
