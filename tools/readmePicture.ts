// Draws the README's picture with the sample data: npx tsx tools/readmePicture.ts
import { execFileSync } from 'node:child_process';
import { writeFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { RunningApp } from '../tests/support/app.ts';

const FILE = 'tools/readmePicture.webp';
const run = (...program: string[]) => execFileSync(process.execPath, program, { stdio: 'inherit' });

run('tools/build.mjs');
const app = await RunningApp.withoutPage();
try {
  await app.killDevice();
  run('--import=tsx', 'tools/sample.ts', app.dataFolder);
  await app.startDevice();
  const page = await app.openPage();
  const button = (name: string | RegExp) => page.getByRole('button', { name }).last();

  await button(/Choose personalities/).waitFor();
  const home = await shoot(page);
  await button(/Choose personalities/).click();
  await page.getByRole('heading', { name: 'Select Character' }).waitFor();
  const characters = await shoot(page);
  await page.reload();
  await button('Chat history').click();
  await button(/^James Thorne/).click();
  await page.getByPlaceholder('Type your message here').waitFor();
  const chat = await shoot(page);

  await writeFile(FILE, await joinPictures(page, [home, chat, characters]));
  console.log(FILE);
} finally {
  await app.close();
}

async function shoot(page: Page): Promise<string> {
  await page.waitForLoadState('networkidle');
  // Pictures fade in.
  await page.waitForTimeout(2000);
  return `data:image/png;base64,${(await page.screenshot()).toString('base64')}`;
}

/** Side by side with round corners, as WebP. */
async function joinPictures(page: Page, pictures: string[]): Promise<Buffer> {
  const address = await page.evaluate(async (addresses) => {
    const GAP = 24;
    const images = await Promise.all(
      addresses.map(async (address) => createImageBitmap(await (await fetch(address)).blob())),
    );
    const { width = 0, height = 0 } = images[0] ?? {};
    const canvas = document.createElement('canvas');
    canvas.width = images.length * (width + GAP) - GAP;
    canvas.height = height;
    const context = canvas.getContext('2d');
    for (const [index, image] of images.entries()) {
      context?.save();
      context?.beginPath();
      context?.roundRect(index * (width + GAP), 0, width, height, 32);
      context?.clip();
      context?.drawImage(image, index * (width + GAP), 0);
      context?.restore();
    }
    return canvas.toDataURL('image/webp', 0.85);
  }, pictures);
  return Buffer.from(address.split(',')[1] ?? '', 'base64');
}
