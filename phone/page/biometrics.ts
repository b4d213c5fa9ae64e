import type { Biometrics } from '../ports/biometrics.ts';
import type { Store } from '../ports/store.ts';
import { orders } from './orders.ts';

/** Kept by the device, so that every browser knows that there is a lock. */
const KEY = 'phone-biometric-key';
const NOT_ENROLLED = 'not_enrolled';
const ES256 = -7;
const RS256 = -257;
const USER_VERIFIED = 0b100;

export function createBiometrics(store: Store): Biometrics {
  return {
    async isEnrolled() {
      const ordered = orders.last('biometrics')?.[0];
      if (ordered !== undefined) return ordered !== NOT_ENROLLED;
      if (await store.get(KEY)) return true;
      const id = (await canVerifyUser()) ? await makeKey() : undefined;
      if (id) await store.set(KEY, id);
      return Boolean(id);
    },
    async authenticate() {
      const ordered = orders.last('biometrics')?.[0];
      if (ordered === 'success') return;
      if (ordered !== undefined) throw new Error(ordered);
      const id = await store.get(KEY);
      if (!id) throw new Error(NOT_ENROLLED);
      if (!(await isVerified(id))) throw new Error('The phone could not tell that it is you.');
    },
  };
}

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
  const made = (await navigator.credentials.create({ publicKey }).catch(() => null)) as PublicKeyCredential | null;
  return made ? toText(made.rawId) : undefined;
}

async function isVerified(id: string): Promise<boolean> {
  const allowCredentials = [{ type: 'public-key' as const, id: toBytes(id) }];
  const publicKey = { challenge: challenge(), allowCredentials, userVerification: 'required' as const };
  const given = (await navigator.credentials?.get({ publicKey }).catch(() => null)) as PublicKeyCredential | null;
  if (!given) return false;
  const { authenticatorData } = given.response as AuthenticatorAssertionResponse;
  return Boolean((new Uint8Array(authenticatorData)[32] ?? 0) & USER_VERIFIED);
}

const toText = (bytes: ArrayBuffer) => btoa(String.fromCharCode(...new Uint8Array(bytes)));
const toBytes = (text: string) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
