import { generateKeyPairSync } from 'node:crypto';
import { expect, it, vi } from 'vitest';
import { localServer } from '../../tests/support/localServer.ts';
import { CLIENT, signInService } from '../../tests/support/signInService.ts';
import { device } from '../../tests/support/testDevice.ts';
import { phone } from '../ports/phone.ts';
import { createSignIn } from './signIn.ts';

const REQUEST = { scope: 'openid profile email offline_access', audience: 'https://cloud.example' };

function phoneFor(domain: string) {
  const services = { AUTH0_DOMAIN: domain, AUTH0_CLIENT_ID: CLIENT };
  const context = { ...device.context, config: { ...device.context.config, services }, ownPorts: new Set([4747]) };
  return createSignIn(context, phone.store);
}

/** Signs in with the service, whose answer may be changed on its way. */
async function signInAt(service: Awaited<ReturnType<typeof signInService>>, change?: Record<string, string>) {
  const signIn = phoneFor(service.domain);
  const said = new Promise<string>((resolve) => {
    signIn.on('open', ({ url }) => resolve(signIn.finish(service.visit(url, change))));
  });
  const credentials = signIn.signIn(REQUEST);
  // The caller waits for it later.
  credentials.catch(() => {});
  return { signIn, said: await said, credentials };
}

it('signs in, renews a token once for all who ask, and signs out', async () => {
  const service = await signInService({ life: 1 });
  const { signIn, said, credentials } = await signInAt(service);
  expect(said).toContain('You are signed in');
  expect(await credentials).toEqual({ accessToken: 'access-1' });
  expect(await signIn.currentUser()).toEqual({
    name: 'Ada',
    email: 'ada@example.org',
    picture: 'https://example.org/ada.png',
  });
  const renewed = await Promise.all([signIn.getCredentials(), signIn.getCredentials(), signIn.getCredentials()]);
  expect(renewed).toEqual(Array(3).fill({ accessToken: 'access-2' }));
  expect(await phoneFor(service.domain).hasValidCredentials()).toBe(true);

  const closed = new Promise((resolve) => signIn.on('close', resolve));
  await signIn.signOut();
  await closed;
  expect(service.revoked).toEqual(['refresh-2']);
  expect(await signIn.getCredentials()).toBeNull();
  expect(await signIn.currentUser()).toBeNull();
  expect(await signIn.hasValidCredentials()).toBe(false);
});

it('is signed out once the service refuses to renew, but not while it is out of reach', async () => {
  const service = await signInService({ life: 1 });
  const { signIn, credentials } = await signInAt(service);
  await credentials;
  const outOfReach = phoneFor('127.0.0.1:1');
  // Its token still works.
  expect(await outOfReach.getCredentials()).toEqual({ accessToken: 'access-1' });
  await expect(outOfReach.getCredentials('access-1')).rejects.toThrow('does not answer');
  expect(await signIn.hasValidCredentials()).toBe(true);
  service.refreshTokens.clear();
  expect(await signIn.getCredentials()).toBeNull();
  expect(await signIn.hasValidCredentials()).toBe(false);
});

it('signs out also when the service can’t be told', async () => {
  const { signIn, credentials } = await signInAt(await signInService());
  await credentials;
  await phoneFor('127.0.0.1:1').signOut();
  expect([await signIn.getCredentials(), await signIn.currentUser()]).toEqual([null, null]);
});

it.each<[name: string, behaviour: object, change: Record<string, string>]>([
  ['signed by somebody else', { key: generateKeyPairSync('rsa', { modulusLength: 2048 }).privateKey }, {}],
  ['for another client', { claims: { aud: 'somebody-else' } }, {}],
  ['from another service', { claims: { iss: 'https://other.example/' } }, {}],
  ['for another sign-in', { claims: { nonce: 'old' } }, {}],
  ['that is over', { claims: { exp: 1000 } }, {}],
  ['with a wrong code', {}, { code: 'guessed' }],
  ['that the user refused', {}, { code: '', error: 'access_denied', error_description: 'Please verify your email' }],
])('takes no answer %s, and says why', async (_name, behaviour, change) => {
  const { signIn, said, credentials } = await signInAt(await signInService(behaviour), change);
  expect(said).toContain('did not succeed');
  await expect(credentials).rejects.toThrow(change.error_description ?? /./);
  expect(await signIn.hasValidCredentials()).toBe(false);
});

it('renews a token that was refused before its time, and only that one', async () => {
  const { signIn } = await signInAt(await signInService());
  expect(await signIn.getCredentials('access-0')).toEqual({ accessToken: 'access-1' });
  expect(await signIn.getCredentials('access-1')).toEqual({ accessToken: 'access-2' });
  expect(await signIn.getCredentials('access-1')).toEqual({ accessToken: 'access-2' });
});

it('a fault of the service doesn’t end the session', async () => {
  const behaviour = { beforeTokens: async (): Promise<number | undefined> => undefined };
  const { signIn } = await signInAt(await signInService(behaviour));
  behaviour.beforeTokens = async () => 503;
  await expect(signIn.getCredentials('access-1')).rejects.toThrow('The server answered 503');
  behaviour.beforeTokens = async () => undefined;
  expect(await signIn.getCredentials('access-1')).toEqual({ accessToken: 'access-2' });
});

it('a late renewal gives nobody the account of who was signed in before', async () => {
  let answer = (_fault: undefined) => {};
  const late = new Promise<undefined>((resolve) => {
    answer = resolve;
  });
  const noDelay = async (): Promise<undefined> => undefined;
  const behaviour = { claims: {}, beforeTokens: noDelay };
  const service = await signInService(behaviour);
  const { signIn } = await signInAt(service);
  const asked = new Promise<void>((resolve) => {
    behaviour.beforeTokens = () => {
      resolve();
      return late;
    };
  });
  const renewal = signIn.getCredentials('access-1');
  await asked;
  await signIn.signOut();
  Object.assign(behaviour, { claims: { name: 'Bob' }, beforeTokens: noDelay });
  const { credentials } = await signInAt(service);
  answer(undefined);
  expect(await renewal).toEqual(await credentials);
  expect(await signIn.currentUser()).toMatchObject({ name: 'Bob' });
});

it('a service that never answers holds up nobody for long', async () => {
  const mute = await localServer(() => {});
  const timeout = vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => AbortSignal.abort(new Error('Too late')));
  await expect(phoneFor(`127.0.0.1:${mute.port}`).signIn(REQUEST)).rejects.toThrow();
  expect(timeout).toHaveBeenCalledWith(30_000);
  timeout.mockRestore();
});

it('waits on when a foreign state comes back, and ends when the window is closed', async () => {
  const { signIn, said, credentials } = await signInAt(await signInService(), { state: 'foreign' });
  expect(said).toContain('is over');
  await signIn.closed();
  expect(await credentials).toBeNull();
});

it('says that there is no service, or that it is out of reach', async () => {
  await expect(phoneFor('').signIn(REQUEST)).rejects.toThrow('Veyra Cloud is not set up');
  await expect(phoneFor('127.0.0.1:1').signIn(REQUEST)).rejects.toThrow('does not answer');
});
