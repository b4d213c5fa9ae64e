/** Where the device leads whoever comes from another site: the page asks the user there before it becomes the app. */
export const VISIT_PATH = '/visit';

const bytes = (text: string) => new TextEncoder().encode(text);

/** Shows that whoever listens on `port` knows the token, without telling it. The page makes up the challenge. */
export async function proofOf(token: string, port: number, challenge: string): Promise<string> {
  const algorithm = { name: 'HMAC', hash: 'SHA-256' };
  const key = await crypto.subtle.importKey('raw', bytes(token), algorithm, false, ['sign']);
  const proof = await crypto.subtle.sign('HMAC', key, bytes(`device ${port} ${challenge}`));
  return Array.from(new Uint8Array(proof), (byte) => byte.toString(16).padStart(2, '0')).join('');
}
