/*
 * Plays an OpenID Connect provider on a local port. A visit to the authorize address stores its
 * query under a code and sends the browser back; the token request then trades this code, or a
 * refresh token, for new tokens. The codes, refresh tokens and counter live in the closure of one
 * service, while the signing keys are shared by all services of the module.
 */
import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { localServer } from './localServer.ts';

export const CLIENT = 'client-of-the-tests';
const keys = generateKeyPairSync('rsa', { modulusLength: 2048 });

const part = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url');

interface Behaviour {
  /**
   * Merged over the usual claims, for example to send another audience or an expired time.
   */
  claims?: object;
  /**
   * Signs in place of the usual key. "/keys" still publishes the usual public key, so the
   * signature then doesn't match.
   */
  key?: typeof keys.privateKey;
  /** Of a token, in seconds. */
  life?: number;
  /** Called before each answer with tokens. If it returns a status, the request fails with it. */
  beforeTokens?(): Promise<number | undefined>;
}

/** A fake sign-in service with the user Ada. `behaviour` changes its responses, and it records the requests. */
export async function signInService(behaviour: Behaviour = {}) {
  const asked: Record<string, string>[] = [];
  const revoked: string[] = [];
  const codes = new Map<string, URLSearchParams>();
  const refreshTokens = new Set<string>();
  let issued = 0;
  let issuer = '';

  const idToken = (nonce: string | null) => {
    // Times in tokens are whole seconds. The token is issued now and expires 60 seconds later.
    const exp = Math.round(Date.now() / 1000) + 60;
    const user = { name: 'Ada', email: 'ada@example.org', picture: 'https://example.org/ada.png' };
    const claims = { iss: issuer, sub: 'ada', aud: CLIENT, iat: exp - 60, exp, nonce, ...user, ...behaviour.claims };
    const text = `${part({ alg: 'RS256', kid: 'k' })}.${part(claims)}`;
    return `${text}.${sign('sha256', Buffer.from(text), behaviour.key ?? keys.privateKey).toString('base64url')}`;
  };
  const grant = (fields: Record<string, string>) => {
    asked.push(fields);
    const request = codes.get(fields.code ?? '');
    // The code is used up even if the checks below fail.
    codes.delete(fields.code ?? '');
    // PKCE: the hash of the verifier must equal the challenge that came with the authorize
    // request.
    const challenge = createHash('sha256')
      .update(fields.code_verifier ?? '')
      .digest('base64url');
    // Without a stored request, both sides can't match, and only a refresh token can still help.
    const isCode = request?.get('code_challenge') === challenge && request?.get('redirect_uri') === fields.redirect_uri;
    // Each refresh token can be used once.
    if (!isCode && !refreshTokens.delete(fields.refresh_token ?? '')) return undefined;
    // The first grant gives "access-1" and "refresh-1"; a refresh with the latter gives "access-2"
    // and "refresh-2".
    issued++;
    refreshTokens.add(`refresh-${issued}`);
    const tokens = {
      access_token: `access-${issued}`,
      token_type: 'Bearer',
      refresh_token: `refresh-${issued}`,
      expires_in: behaviour.life ?? 600,
    };
    return isCode ? { ...tokens, id_token: idToken(request?.get('nonce') ?? null) } : tokens;
  };
  /** Signs the user in or out at this address, and returns to the app. */
  const visit = (address: string, change: Record<string, string> = {}) => {
    const request = new URL(address).searchParams;
    codes.set('the-code', request);
    // `change` comes last, so a test can return a wrong state or another code.
    const fields = { state: request.get('state') ?? '', code: 'the-code', ...change };
    // A sign-in names the first parameter, a sign-out the second.
    const back = request.get('redirect_uri') ?? request.get('post_logout_redirect_uri');
    return `${back}?${new URLSearchParams(fields)}`;
  };
  const server = await localServer(async (request, response) => {
    if (/^\/(authorize|logout)\?/.test(request.url ?? '')) {
      response.writeHead(302, { Location: visit(new URL(request.url ?? '', issuer).href) }).end();
      return;
    }
    let body = '';
    for await (const bytes of request) body += bytes;
    const fields = Object.fromEntries(new URLSearchParams(body));
    if (request.url === '/revoke') revoked.push(fields.token ?? '');
    // Functions, so that only the requested answer is computed: `grant` uses up codes and counts.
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
    // A fault skips `grant`, so the code or refresh token remains valid for another attempt.
    const fault = request.url === '/token' ? await behaviour.beforeTokens?.() : undefined;
    const answer = fault ? undefined : answers[request.url ?? '']?.();
    response.setHeader('Content-Type', 'application/json');
    response.writeHead(answer ? 200 : (fault ?? 403)).end(JSON.stringify(answer ?? { error: 'invalid_grant' }));
  });
  // The port is known only now. The functions above read `issuer` when they are called, so they
  // see this value.
  issuer = `${server.url}/`;
  return {
    asked,
    revoked,
    refreshTokens,
    domain: `127.0.0.1:${server.port}`,
    visit,
  };
}
