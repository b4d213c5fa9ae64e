import { createPublicKey, type JsonWebKey, verify } from 'node:crypto';
import type { DeviceContext } from '../context.ts';
import { send } from '../shared/outgoing.ts';

const CLOCK_TOLERANCE_S = 60;
const LOOPBACK = /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/;

interface Discovery {
  issuer: string;
  authorization_endpoint: string;
  token_endpoint: string;
  jwks_uri: string;
  end_session_endpoint?: string;
  revocation_endpoint?: string;
}

export interface Tokens {
  access_token: string;
  /** Seconds. */
  expires_in?: number;
  refresh_token?: string;
  id_token?: string;
}

export interface Claims {
  iss: string;
  aud: string | string[];
  azp?: string;
  exp: number;
  nonce?: string;
  name?: string;
  email?: string;
  picture?: string;
}

/** The service said no, so the same request needn't be tried again. */
export class Refused extends Error {}

/** The sign-in service as OpenID Connect describes it. */
export class IdentityProvider {
  private found?: Promise<Discovery>;

  constructor(
    private readonly domain: string,
    readonly clientId: string,
    private readonly ownPorts: DeviceContext['ownPorts'],
  ) {}

  async facts(): Promise<Discovery> {
    const scheme = LOOPBACK.test(this.domain) ? 'http' : 'https';
    this.found ??= this.fetch<Discovery>(`${scheme}://${this.domain}/.well-known/openid-configuration`);
    try {
      return await this.found;
    } catch (error) {
      this.found = undefined;
      throw error;
    }
  }

  async tokens(grant: Record<string, string>): Promise<Tokens> {
    return this.post((await this.facts()).token_endpoint, grant);
  }

  async revoke(token: string): Promise<void> {
    const { revocation_endpoint } = await this.facts();
    if (revocation_endpoint) await this.post(revocation_endpoint, { token });
  }

  /** What the service says of the user, once signature, sender, receiver, time and `nonce` are right. */
  async claims(idToken: string, nonce: string): Promise<Claims> {
    const [head = '', body = '', signature = ''] = idToken.split('.');
    const { alg, kid } = decode<{ alg: string; kid?: string }>(head);
    const { issuer, jwks_uri } = await this.facts();
    const { keys } = await this.fetch<{ keys: (JsonWebKey & { kid?: string; use?: string })[] }>(jwks_uri);
    const key = keys.find((one) => one.kty === 'RSA' && one.use !== 'enc' && (!kid || one.kid === kid));
    const isSigned =
      alg === 'RS256' &&
      key !== undefined &&
      verify(
        'sha256',
        Buffer.from(`${head}.${body}`),
        createPublicKey({ key, format: 'jwk' }),
        Buffer.from(signature, 'base64url'),
      );
    if (!isSigned) throw new Refused('The signature of the sign-in is wrong');
    const claims = decode<Claims>(body);
    const receivers = [claims.aud].flat();
    const isOurs = receivers.includes(this.clientId) && (receivers.length === 1 || claims.azp === this.clientId);
    const isFresh = claims.exp + CLOCK_TOLERANCE_S > Date.now() / 1000;
    if (claims.iss !== issuer || !isOurs || !isFresh || claims.nonce !== nonce) {
      throw new Refused('The sign-in was made for somebody else');
    }
    return claims;
  }

  private post<Result>(url: string, fields: Record<string, string>): Promise<Result> {
    return this.fetch(url, {
      method: 'POST',
      headers: { 'content-type': 'application/x-www-form-urlencoded' },
      body: new URLSearchParams({ client_id: this.clientId, ...fields }).toString(),
    });
  }

  private async fetch<Result>(url: string, request: Omit<Parameters<typeof send>[1], 'url'> = {}): Promise<Result> {
    const answer = await send(this.ownPorts, { ...request, url });
    const parts: Buffer[] = [];
    for await (const part of answer.body) parts.push(part);
    if (!answer.ok) {
      const ErrorType = answer.status >= 400 && answer.status < 500 && answer.status !== 429 ? Refused : Error;
      throw new ErrorType(`The sign-in service answered ${answer.status}`);
    }
    const text = Buffer.concat(parts).toString();
    return (text ? JSON.parse(text) : {}) as Result;
  }
}

const decode = <Value>(part: string) => JSON.parse(Buffer.from(part, 'base64url').toString()) as Value;
