import { signChallenge, VISIT_PATH } from '../ports/deviceProof.ts';

const STORED = 'veyra-token';
const ONE_TIME = 'once.';

/** Another site has opened this page: the stored token isn't used then. */
export const isVisit = () => location.pathname === VISIT_PATH;

/** Read only once: a token that is stored later belongs to another page. */
let known = isVisit() ? null : localStorage.getItem(STORED);

/** The token of the device that this page is connected to. */
export const token = () => known ?? '';

/**
 * Finds the token that the device accepts. The device must first prove that it knows the token, because another program may
 * be using its port. Undefined when no token fits; rejects when nobody answers.
 */
export async function findToken(): Promise<string | undefined> {
  const given = await givenToken();
  const challenge = crypto.randomUUID();
  const answer = await fetch(`/phone?challenge=${challenge}`);
  const proof = await answer.text();
  for (const key of [given, known]) {
    if (!key || (await signChallenge(key, Number(location.port || 80), challenge)) !== proof) continue;
    known = key;
    localStorage.setItem(STORED, key);
    if (location.hash || isVisit()) history.replaceState(history.state, '', `/${location.search}`);
    return key;
  }
  return undefined;
}

/** The token from the URL. A one-time key is exchanged for it. */
async function givenToken(): Promise<string> {
  const given = location.hash.slice(1);
  if (!given.startsWith(ONE_TIME)) return given;
  const answer = await fetch('/key', { method: 'POST', body: given });
  return answer.ok ? answer.text() : '';
}
