/** JavaScript engines limit the number of arguments in a call. */
const CHUNK = 0x8000;

/**
 * One number per UTF-16 unit, not UTF-8: "€" gives [8364], which doesn't fit into a byte.
 */
export function stringToBytes(text: string): number[] {
  return Array.from({ length: text.length }, (_, index) => text.charCodeAt(index));
}

export function bytesToString(codes: ArrayLike<number>): string {
  let text = '';
  for (let start = 0; start < codes.length; start += CHUNK) {
    // An `ArrayLike` may lack its own `slice`, so the array's is borrowed. 70,000 codes take three
    // calls.
    text += String.fromCharCode(...Array.prototype.slice.call(codes, start, start + CHUNK));
  }
  return text;
}

/**
 * `btoa` throws for characters above 255, which bytes can't produce.
 */
export function uint8ArrayToBase64(bytes: Uint8Array): string {
  return btoa(bytesToString(bytes));
}

/**
 * Throws if the text isn't valid Base64.
 */
export function base64ToUint8Array(text: string): Uint8Array {
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let index = 0; index < binary.length; index++) bytes[index] = binary.charCodeAt(index);
  return bytes;
}

/** Decoded as UTF-8. */
export function uint8ArrayToString(bytes: Uint8Array): string {
  return new TextDecoder().decode(bytes);
}

export async function blobToBase64(blob: Blob): Promise<string> {
  // Whatever the cause, callers get this one message.
  const content = await blob.arrayBuffer().catch(() => {
    throw new Error('FileReader encountered an error');
  });
  return uint8ArrayToBase64(new Uint8Array(content));
}
