/*
 * Checks that a picture's file is named after what the canvas really wrote: when webp was asked
 * for and the browser wrote PNG, `moon.webp` becomes `moon.png`.
 */
import { expect, test, vi } from 'vitest';
import { pictureFile } from './pictureFile.ts';

test.each([
  ['image/webp', 'moon.webp'],
  ['image/png', 'moon.png'],
])('a picture that the browser writes as %s is called %s', async (written, name) => {
  class Canvas {
    getContext = () => null;
    convertToBlob = async () => new Blob([], { type: written });
  }
  vi.stubGlobal('OffscreenCanvas', Canvas);
  const cut = { x: 0, y: 0, width: 1, height: 1 };
  const file = await pictureFile({} as ImageBitmap, cut, 'moon.webp', 'image/webp');
  expect([file.name, file.type]).toEqual([name, written]);
  vi.unstubAllGlobals();
});
