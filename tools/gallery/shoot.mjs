// Takes pictures of the gallery's pages: node tools/gallery/shoot.mjs FOLDER [page …] (after its build). TEXT=2 doubles the text;
// "overlays:dialog" opens one of them.
import { chromium } from 'playwright-core';
import { preview } from 'vite';

const [folder = '/tmp/widgets', ...wanted] = process.argv.slice(2);
const pages = wanted.length ? wanted : ['rows', 'controls', 'forms', 'settings', 'texts', 'moving', 'overlays'];
const server = await preview({ configFile: 'tools/gallery/vite.config.ts', preview: { port: 0 }, logLevel: 'error' });
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium' });
const size = { viewport: { width: 412, height: 915 }, deviceScaleFactor: 2, isMobile: true, hasTouch: true };
const context = await browser.newContext(size);
for (const name of pages) {
  const page = await context.newPage();
  page.on('console', (line) => ['error', 'warning'].includes(line.type()) && console.log(name, line.text()));
  page.on('pageerror', (error) => console.log(name, error.stack));
  const [hash, open = ''] = name.split(':');
  await page.goto(`${server.resolvedUrls?.local[0]}?text=${process.env.TEXT ?? 1}&open=${open}#${hash}`);
  await page.waitForTimeout(1500);
  await page.screenshot({ path: `${folder}/${name.replace(':', '-')}.png` });
  await page.close();
}
await browser.close();
await server.close();
