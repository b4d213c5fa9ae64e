/*
 * Locks the app with a WebAuthn credential of the browser. The store keeps the credential's id and
 * the name of the browser that made it. `isEnrolled` creates a key when the stored one can't be
 * used here, and `authenticate` asks the browser to confirm the stored one. A command in
 * `testCommands` takes the place of the browser's answer in both, and in `isOffered`.
 */
import { t } from '../../design/translation.ts';
import { BIOMETRIC_KEY, type Biometrics } from '../ports/biometrics.ts';
import type { Store } from '../ports/store.ts';
import { testCommands } from './testCommands.ts';

/** The name of the browser that holds the credential's private key. */
const BROWSER = 'phone-biometric-browser';
const NOT_ENROLLED = 'not_enrolled';
const ES256 = -7;
const RS256 = -257;
const USER_VERIFIED = 0b100;

export function createBiometrics(store: Store): Biometrics {
  return {
    async isOffered() {
      const ordered = testCommands.last('biometrics')?.[0];
      return ordered === undefined ? canVerifyUser() : ordered !== NOT_ENROLLED;
    },
    async isEnrolled() {
      const ordered = testCommands.last('biometrics')?.[0];
      if (ordered !== undefined) return ordered !== NOT_ENROLLED;
      const known = await store.get(BIOMETRIC_KEY);
      // The credential may belong to another browser or machine.
      if (known && (await store.get(BROWSER)) === browserName() && (await isVerified(known))) return true;
      // The stored key is of no use here, so a new one replaces it. If none can be made, the store
      // stays as it was.
      const id = (await canVerifyUser()) ? await makeKey() : undefined;
      // Both go in one call, since `isEnrolled` tries an id only where the browser's name matches.
      if (id) await store.setMany({ [BIOMETRIC_KEY]: id, [BROWSER]: browserName() });
      return Boolean(id);
    },
    enrolledIn: () => store.get(BROWSER),
    // Resolves when the user is verified and throws otherwise. Unlike `isEnrolled`, it never makes
    // a key.
    async authenticate() {
      const ordered = testCommands.last('biometrics')?.[0];
      if (ordered === 'success') return;
      if (ordered !== undefined) throw new Error(ordered);
      const id = await store.get(BIOMETRIC_KEY);
      if (!id) throw new Error(NOT_ENROLLED);
      if (!(await isVerified(id))) throw new Error(t('Veyra could not tell that it is you.'));
    },
  };
}

/** Checked in this order: later names are also part of other browsers' user agents. */
const BROWSERS = { Edg: 'Edge', OPR: 'Opera', Firefox: 'Firefox', Chrome: 'Chrome', Safari: 'Safari' };
/**
 * The order matters here too: user agents on Android also contain "Linux", and those of iPhones
 * "Mac".
 */
const SYSTEMS = { Windows: 'Windows', Android: 'Android', iP: 'iOS', Mac: 'macOS', CrOS: 'ChromeOS', Linux: 'Linux' };

/** Such as "Firefox (Linux)". */
function browserName(): string {
  // The first mark found wins: "X11; Linux Chrome/140 Safari/537" gives "Chrome (Linux)", although
  // it also names Safari. Without a match the part is "?".
  const find = (names: Record<string, string>) =>
    Object.entries(names).find(([mark]) => navigator.userAgent.includes(mark))?.[1] ?? '?';
  return `${find(BROWSERS)} (${find(SYSTEMS)})`;
}

/**
 * Also false when the browser lacks the feature or the question fails.
 */
async function canVerifyUser(): Promise<boolean> {
  const credentials = globalThis.PublicKeyCredential;
  return (await credentials?.isUserVerifyingPlatformAuthenticatorAvailable?.().catch(() => false)) ?? false;
}

const challenge = () => crypto.getRandomValues(new Uint8Array(32));

async function makeKey(): Promise<string | undefined> {
  const user = { id: crypto.getRandomValues(new Uint8Array(16)), name: 'Veyra', displayName: 'Veyra' };
  const publicKey: PublicKeyCredentialCreationOptions = {
    challenge: challenge(),
    rp: { name: 'Veyra' },
    user,
    pubKeyCredParams: [ES256, RS256].map((alg) => ({ type: 'public-key', alg })),
    authenticatorSelection: { authenticatorAttachment: 'platform', userVerification: 'required' },
  };
  // A cancelled prompt rejects. It becomes null here, and undefined for the caller.
  const made = (await navigator.credentials.create({ publicKey }).catch(() => null)) as PublicKeyCredential | null;
  return made ? toText(made.rawId) : undefined;
}

async function isVerified(id: string): Promise<boolean> {
  const allowCredentials = [{ type: 'public-key' as const, id: toBytes(id) }];
  const publicKey = { challenge: challenge(), allowCredentials, userVerification: 'required' as const };
  const given = (await navigator.credentials?.get({ publicKey }).catch(() => null)) as PublicKeyCredential | null;
  if (!given) return false;
  const { authenticatorData } = given.response as AuthenticatorAssertionResponse;
  // Byte 32 holds the flags, after the 32-byte hash of the site's id. Flags of 0b101 leave 4,
  // which is true; 0b001 leaves 0, for a user who was present but not verified.
  return Boolean((new Uint8Array(authenticatorData)[32] ?? 0) & USER_VERIFIED);
}

/**
 * Base64, because the store keeps texts: the bytes 7, 7, 7 become "BwcH", and `toBytes` turns that
 * back.
 */
const toText = (bytes: ArrayBuffer) => btoa(String.fromCharCode(...new Uint8Array(bytes)));
const toBytes = (text: string) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
