import type { Events } from './events.ts';

export interface Credentials {
  accessToken: string;
}

export interface SignIn {
  /** Null if the user has closed the window. A sign-in that fails says why. */
  signIn(request: { scope: string; audience: string }): Promise<Credentials | null>;
  /** Deletes the tokens, also if the sign-in service is out of reach. */
  signOut(): Promise<void>;
  hasValidCredentials(): Promise<boolean>;
  /** `refusedToken` is renewed if it is still the current one. Null if nobody is signed in any more. */
  getCredentials(refusedToken?: string): Promise<Credentials | null>;
  currentUser(): Promise<{ name: string; email: string; picture: string } | null>;
}

/** Additional operations for the page, which shows the sign-in window. */
export interface SignInDevice extends SignIn, Events<{ open: { url: string }; close: undefined }> {
  /** The user has closed the window. */
  closed(): Promise<void>;
}
