/*
 * Tests the biometric lock in memory: a fake store holds the key's id, and stubbed browser globals
 * play the authenticator. The first test stubs none of them; the second enrols a new key and then
 * opens the lock with it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { BIOMETRIC_KEY } from '../ports/biometrics.ts';
import type { Store } from '../ports/store.ts';
import { createBiometrics } from './biometrics.ts';

/**
 * Later reads see what `setMany` wrote, because both work on the same `texts`.
 */
function storeWith(key: string | null) {
  const texts: Record<string, string | null> = { [BIOMETRIC_KEY]: key };
  return {
    get: async (name: string) => texts[name] ?? null,
    setMany: async (given: Record<string, string>) => void Object.assign(texts, given),
  } as unknown as Store;
}

afterEach(() => vi.unstubAllGlobals());

test('without a key the lock is open; with one, a browser that cannot ask for it stays locked', async () => {
  await expect(createBiometrics(storeWith(null)).authenticate()).rejects.toThrow(/^not_enrolled$/);
  const locked = createBiometrics(storeWith('AAAA'));
  expect(await locked.isEnrolled()).toBe(false);
  await expect(locked.authenticate()).rejects.toThrow(/could not tell/);
});

test('a lock that is switched on here opens here, whoever else had its key', async () => {
  vi.stubGlobal('PublicKeyCredential', { isUserVerifyingPlatformAuthenticatorAvailable: async () => true });
  const ours = [7, 7, 7];
  // Accepts only the id 7, 7, 7, so the id stored at first fails until `isEnrolled` has replaced
  // it.
  const get = vi.fn(async ({ publicKey }: CredentialRequestOptions) => {
    const [allowed] = publicKey?.allowCredentials ?? [];
    if (String(allowed?.id) !== String(ours)) throw new Error('NotAllowedError');
    // With 33 bytes, index 32 is the last one, where `isVerified` looks for the bit 0b100.
    return { response: { authenticatorData: new Uint8Array(33).fill(0b100).buffer } };
  });
  const credentials = { create: async () => ({ rawId: new Uint8Array(ours).buffer }), get };
  vi.stubGlobal('navigator', { userAgent: 'X11; Linux Chrome/140 Safari/537', credentials });
  const biometrics = createBiometrics(storeWith('AAAA'));
  await expect(biometrics.authenticate()).rejects.toThrow(/could not tell/);
  expect(await biometrics.isEnrolled()).toBe(true);
  await biometrics.authenticate();
  expect(await biometrics.enrolledIn()).toBe('Chrome (Linux)');
});
