import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { expect, it } from 'vitest';
import { localServer } from '../../tests/support/localServer.ts';
import { device } from '../../tests/support/testDevice.ts';
import { phone } from '../ports/phone.ts';
import { createSignIn } from './signIn.ts';

const CLIENT = 'client-of-the-tests';
const REQUEST = { scope: 'openid profile email offline_access', audience: 'https://cloud.example' };
const keys = generateKeyPairSync('rsa', { modulusLength: 2048 });

const part = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url');

/** A small sign-in service. `behaviour` changes what it says, and it remembers what it was asked. */
async function provider(behaviour: { claims?: object; key?: typeof keys.privateKey; life?: number } = {}) {
  const asked: Record<string, string>[] = [];
  const revoked: string[] = [];
  const codes = new Map<string, URLSearchParams>();
  const refreshTokens = new Set<string>();
  let issued = 0;
  let issuer = '';

  const idToken = (nonce: string | null) => {
    const exp = Math.round(Date.now() / 1000) + 60;
    const user = { name: 'Ada', email: 'ada@example.org', picture: 'https://example.org/ada.png' };
    const text = `${part({ alg: 'RS256', kid: 'k' })}.${part({ iss: issuer, aud: CLIENT, exp, nonce, ...user, ...behaviour.claims })}`;
    return `${text}.${sign('sha256', Buffer.from(text), behaviour.key ?? keys.privateKey).toString('base64url')}`;
  };
  const grant = (fields: Record<string, string>) => {
    asked.push(fields);
    const request = codes.get(fields.code ?? '');
    codes.delete(fields.code ?? '');
    const challenge = createHash('sha256')
      .update(fields.code_verifier ?? '')
      .digest('base64url');
    const isCode = request?.get('code_challenge') === challenge && request?.get('redirect_uri') === fields.redirect_uri;
    // Each refresh token serves once.
    if (!isCode && !refreshTokens.delete(fields.refresh_token ?? '')) return undefined;
    issued++;
    refreshTokens.add(`refresh-${issued}`);
    const tokens = {
      access_token: `access-${issued}`,
      refresh_token: `refresh-${issued}`,
      expires_in: behaviour.life ?? 600,
    };
    return isCode ? { ...tokens, id_token: idToken(request?.get('nonce') ?? null) } : tokens;
  };
  const server = await localServer(async (request, response) => {
    let body = '';
    for await (const bytes of request) body += bytes;
    const fields = Object.fromEntries(new URLSearchParams(body));
    if (request.url === '/revoke') revoked.push(fields.token ?? '');
    const answers: Record<string, () => object | undefined> = {
      '/.well-known/openid-configuration': () => ({
        issuer,
        authorization_endpoint: `${issuer}authorize`,
        token_endpoint: `${issuer}token`,
        jwks_uri: `${issuer}keys`,
        revocation_endpoint: `${issuer}revoke`,
        end_session_endpoint: `${issuer}logout`,
      }),
      '/keys': () => ({ keys: [{ ...keys.publicKey.export({ format: 'jwk' }), kid: 'k', use: 'sig' }] }),
      '/token': () => grant(fields),
      '/revoke': () => ({}),
    };
    const answer = answers[request.url ?? '']?.();
    response.writeHead(answer ? 200 : 403).end(JSON.stringify(answer ?? { error: 'invalid_grant' }));
  });
  issuer = `${server.url}/`;
  return {
    asked,
    revoked,
    refreshTokens,
    domain: `127.0.0.1:${server.port}`,
    /** The user signs in or out at this address and is sent back. */
    visit(address: string, change: Record<string, string> = {}) {
      const request = new URL(address).searchParams;
      codes.set('the-code', request);
      const fields = { state: request.get('state') ?? '', code: 'the-code', ...change };
      const back = request.get('redirect_uri') ?? request.get('post_logout_redirect_uri');
      return `${back}?${new URLSearchParams(fields)}`;
    },
  };
}

function phoneFor(domain: string) {
  const services = { AUTH0_DOMAIN: domain, AUTH0_CLIENT_ID: CLIENT };
  const context = { ...device.context, config: { ...device.context.config, services }, ownPorts: new Set([4747]) };
  return createSignIn(context, phone.store);
}

/** Signs in with the service, whose answer may be changed on its way. */
async function signInAt(service: Awaited<ReturnType<typeof provider>>, change?: Record<string, string>) {
  const signIn = phoneFor(service.domain);
  const said = new Promise<string>((resolve) => {
    signIn.on('open', ({ url }) => resolve(signIn.finish(service.visit(url, change))));
  });
  const credentials = signIn.signIn(REQUEST);
  return { signIn, said: await said, credentials };
}

it('signs in, renews a token once for all who ask, and signs out', async () => {
  const service = await provider({ life: 1 });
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
  const service = await provider({ life: 1 });
  const { signIn, credentials } = await signInAt(service);
  await credentials;
  await expect(phoneFor('127.0.0.1:1').getCredentials()).rejects.toThrow('does not answer');
  expect(await signIn.hasValidCredentials()).toBe(true);
  service.refreshTokens.clear();
  expect(await signIn.getCredentials()).toBeNull();
  expect(await signIn.hasValidCredentials()).toBe(false);
});

it.each([
  ['signed by somebody else', { key: generateKeyPairSync('rsa', { modulusLength: 2048 }).privateKey }, {}],
  ['for another client', { claims: { aud: 'somebody-else' } }, {}],
  ['from another service', { claims: { iss: 'https://other.example/' } }, {}],
  ['for another sign-in', { claims: { nonce: 'old' } }, {}],
  ['that is over', { claims: { exp: 1000 } }, {}],
  ['with a wrong code', {}, { code: 'guessed' }],
  ['that the user refused', {}, { code: '', error: 'access_denied' }],
])('takes no answer %s', async (_name, behaviour, change) => {
  const { signIn, said, credentials } = await signInAt(await provider(behaviour), change);
  expect(said).toContain('did not succeed');
  expect(await credentials).toBeNull();
  expect(await signIn.hasValidCredentials()).toBe(false);
});

it('waits on when a foreign state comes back, and ends when the window is closed', async () => {
  const { signIn, said, credentials } = await signInAt(await provider(), { state: 'foreign' });
  expect(said).toContain('is over');
  await signIn.closed();
  expect(await credentials).toBeNull();
});

it('says that there is no service, and gives nothing when it is out of reach', async () => {
  await expect(phoneFor('').signIn(REQUEST)).rejects.toThrow('Veyra Cloud is not set up');
  expect(await phoneFor('127.0.0.1:1').signIn(REQUEST)).toBeNull();
});
