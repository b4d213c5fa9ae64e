import { expect, test } from 'vitest';
import type { Store } from '../ports/store.ts';
import { createBiometrics } from './biometrics.ts';

const storeWith = (key: string | null) => ({ get: async () => key }) as unknown as Store;

test('without a key the lock is open; with one, a browser that cannot ask for it stays locked', async () => {
  await expect(createBiometrics(storeWith(null)).authenticate()).rejects.toThrow(/^not_enrolled$/);
  const locked = createBiometrics(storeWith('AAAA'));
  expect(await locked.isEnrolled()).toBe(true);
  await expect(locked.authenticate()).rejects.toThrow(/could not tell/);
});
