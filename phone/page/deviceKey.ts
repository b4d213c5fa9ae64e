import { proofOf, VISIT_PATH } from '../ports/door.ts';

const STORED = 'veyra-token';
const FOR_ONCE = 'once.';

/** Another site has opened this page: only a key in the address opens the phone. */
export const isVisit = () => location.pathname === VISIT_PATH;

/** Read once: a key that another page finds later makes that one the app, not this one. */
let known = isVisit() ? null : localStorage.getItem(STORED);

/** The key to the device that this page is connected to. */
export const token = () => known ?? '';

/**
 * Finds our key that the device knows. Until it has shown that, it gets none: another program may have taken its port.
 * Nothing when it knows none of them; fails when nobody answers.
 */
export async function findToken(): Promise<string | undefined> {
  const given = await givenToken();
  const challenge = crypto.randomUUID();
  const answer = await fetch(`/phone?challenge=${challenge}`);
  const proof = await answer.text();
  for (const key of [given, known]) {
    if (!key || (await proofOf(key, Number(location.port || 80), challenge)) !== proof) continue;
    known = key;
    localStorage.setItem(STORED, key);
    if (location.hash || isVisit()) history.replaceState(history.state, '', `/${location.search}`);
    return key;
  }
  return undefined;
}

/** What the address brings: the token, or a key that is worth it once. */
async function givenToken(): Promise<string> {
  const given = location.hash.slice(1);
  if (!given.startsWith(FOR_ONCE)) return given;
  const answer = await fetch('/key', { method: 'POST', body: given });
  return answer.ok ? answer.text() : '';
}
