/** The device redirects visits from other sites to this path, where the page first asks the user. */
export const VISIT_PATH = '/visit';

const bytes = (text: string) => new TextEncoder().encode(text);

/** Proves that the server on `port` knows the token, without sending it. The page chooses a random challenge. */
export async function signChallenge(token: string, port: number, challenge: string): Promise<string> {
  const algorithm = { name: 'HMAC', hash: 'SHA-256' };
  const key = await crypto.subtle.importKey('raw', bytes(token), algorithm, false, ['sign']);
  const proof = await crypto.subtle.sign('HMAC', key, bytes(`device ${port} ${challenge}`));
  return Array.from(new Uint8Array(proof), (byte) => byte.toString(16).padStart(2, '0')).join('');
}
