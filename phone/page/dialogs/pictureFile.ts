export interface Cut {
  x: number;
  y: number;
  width: number;
  height: number;
}

const QUALITY = 0.92;

/** Part of a picture as a file of its own. What the browser can't write as `type` becomes a PNG. */
export async function pictureFile(source: CanvasImageSource, cut: Cut, name: string, type: string): Promise<File> {
  const canvas = new OffscreenCanvas(Math.round(cut.width), Math.round(cut.height));
  const context = canvas.getContext('2d');
  context?.drawImage(source, cut.x, cut.y, cut.width, cut.height, 0, 0, canvas.width, canvas.height);
  const written = await canvas.convertToBlob({ type, quality: QUALITY });
  return new File([written], written.type === type ? name : `${name.replace(/\.\w+$/, '')}.png`, {
    type: written.type,
  });
}
