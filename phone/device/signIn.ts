import { randomBytes } from 'node:crypto';
import { Emitter } from '../ports/events.ts';
import { inTurn } from '../ports/inTurn.ts';
import type { Credentials, SignInDevice } from '../ports/signIn.ts';
import type { Store } from '../ports/store.ts';
import type { DeviceContext } from './context.ts';
import { IdentityProvider, type SignInProof, type Tokens } from './signIn/IdentityProvider.ts';

/** The sign-in service sends the user back to this path. */
const RETURN_PATH = '/sign-in';
const STORE_KEY = 'phone.signIn';
/** A token that ends within this time is renewed before use. */
const RENEW_BEFORE_MS = 60_000;
const DEFAULT_LIFE_S = 3600;

interface Session {
  accessToken: string;
  /** Milliseconds since the epoch. */
  expires: number;
  refreshToken?: string;
  user: { name: string; email: string; picture: string };
}

interface Pending extends SignInProof {
  end(credentials: Credentials | null): void;
  fail(error: Error): void;
}

export interface DeviceSignIn extends SignInDevice {
  /** Handles the address to which the service sent the user back. Returns a message for the user. */
  finish(address: string): Promise<string>;
}

/** Hosted sign-in: the page shows the window, and the refresh token never leaves the device. */
export function createSignIn({ config, ownPorts }: DeviceContext, store: Store): DeviceSignIn {
  const { AUTH0_DOMAIN = '', AUTH0_CLIENT_ID = '' } = config.services;
  const provider = new IdentityProvider(AUTH0_DOMAIN, AUTH0_CLIENT_ID, ownPorts);
  const isSetUp = AUTH0_DOMAIN !== '' && AUTH0_CLIENT_ID !== '';
  const events = new Emitter<{ open: { url: string }; close: undefined }>();
  let pending: Pending | undefined;
  /** The `state` parameter of a running sign-out. */
  let signOutState: string | undefined;
  let renewing: Promise<Session | null> | undefined;

  const load = async () => JSON.parse((await store.get(STORE_KEY)) ?? 'null') as Session | null;

  const keep = async (tokens: Tokens, user: Session['user'], refreshToken?: string) => {
    const session: Session = {
      accessToken: tokens.access_token,
      expires: Date.now() + (tokens.expires_in ?? DEFAULT_LIFE_S) * 1000,
      refreshToken: tokens.refresh_token ?? refreshToken,
      user,
    };
    await store.set(STORE_KEY, JSON.stringify(session));
    return session;
  };

  const renew = async (session: Session): Promise<Session | null> => {
    const { refreshToken, user } = session;
    if (!refreshToken) return session.expires > Date.now() ? session : null;
    const tokens = await provider.renewed(refreshToken);
    return inTurn(STORE_KEY, async () => {
      const current = await load();
      // In the meantime the user has signed out, or somebody else has signed in.
      if (current?.accessToken !== session.accessToken) return current;
      if (tokens) return keep(tokens, user, refreshToken);
      await store.remove(STORE_KEY);
      return null;
    });
  };

  /** The session with a valid token. Concurrent callers share one renewal, because a refresh token may work only once. */
  const validSession = async (refusedToken?: string): Promise<Session | null> => {
    const session = await load();
    const isRefused = session?.accessToken === refusedToken;
    if (!session || (!isRefused && session.expires - RENEW_BEFORE_MS > Date.now())) return session;
    renewing ??= renew(session).finally(() => {
      renewing = undefined;
    });
    try {
      return await renewing;
    } catch (error) {
      // Until it ends, the token works without the sign-in service.
      if (isRefused || session.expires <= Date.now()) throw error;
      return session;
    }
  };

  const endPending = (credentials: Credentials | null) => {
    pending?.end(credentials);
    pending = undefined;
  };

  const returnAddress = () => {
    const [port] = ownPorts;
    if (!port) throw new Error('Sign-in needs an open page');
    return `http://localhost:${port}${RETURN_PATH}`;
  };

  const openWindow = async (request: { scope: string; audience: string }, current: Pending) => {
    const url = await provider.signInAddress(request, current);
    if (pending === current) events.emit('open', { url });
  };

  const endAtService = async ({ refreshToken }: Session) => {
    const { end_session_endpoint } = await provider.facts();
    if (end_session_endpoint) {
      const url = new URL(end_session_endpoint);
      signOutState = secret();
      url.searchParams.set('state', signOutState);
      url.searchParams.set('client_id', provider.clientId);
      url.searchParams.set('post_logout_redirect_uri', returnAddress());
      events.emit('open', { url: url.href });
    }
    if (refreshToken) await provider.revoke(refreshToken);
  };

  return Object.assign(events, {
    async signIn(request: { scope: string; audience: string }) {
      if (!isSetUp) throw new Error('Veyra Cloud is not set up');
      endPending(null);
      const address = returnAddress();
      return new Promise<Credentials | null>((end, fail) => {
        pending = { state: secret(), nonce: secret(), verifier: secret(), returnAddress: address, end, fail };
        openWindow(request, pending).catch(fail);
      });
    },

    async closed() {
      endPending(null);
    },

    async finish(address: string) {
      const answer = new URL(address).searchParams;
      const state = answer.get('state');
      if (state && state === signOutState) {
        signOutState = undefined;
        events.emit('close', undefined);
        return 'You are signed out. You can close this window.';
      }
      const current = pending;
      if (!current || state !== current.state) return 'This sign-in is over. You can close this window.';
      pending = undefined;
      try {
        const { tokens, user } = await provider.tokens(answer, current);
        const { accessToken } = await keep(tokens, profile(user));
        current.end({ accessToken });
        return 'You are signed in. You can close this window.';
      } catch (error) {
        current.fail(new Error(reasonOf(error as Error)));
        return 'The sign-in did not succeed. You can close this window and try again.';
      } finally {
        events.emit('close', undefined);
      }
    },

    async signOut() {
      const session = await inTurn(STORE_KEY, async () => {
        const left = await load();
        await store.remove(STORE_KEY);
        return left;
      });
      if (!session || !isSetUp) return;
      // Without a connection the user is signed out all the same.
      await endAtService(session).catch((error) => console.warn('The sign-in service was not told:', error));
    },

    async hasValidCredentials() {
      const session = await load();
      return session !== null && (session.refreshToken !== undefined || session.expires > Date.now());
    },

    async getCredentials(refusedToken?: string) {
      const session = await validSession(refusedToken);
      return session && { accessToken: session.accessToken };
    },

    async currentUser() {
      return (await load())?.user ?? null;
    },
  });
}

const secret = () => randomBytes(32).toString('base64url');

/** The service's own words, such as "Please verify your email". */
const reasonOf = (error: Error & { error_description?: string }) => error.error_description || error.message;

const profile = ({ name = '', email = '', picture = '' }: Record<string, unknown>) => ({
  name: String(name),
  email: String(email),
  picture: String(picture),
});
