import type { Events } from './events.ts';

export interface Credentials {
  accessToken: string;
}

export interface SignIn {
  /** Null if the window was closed or the sign-in has failed. */
  signIn(request: { scope: string; audience: string }): Promise<Credentials | null>;
  signOut(): Promise<void>;
  hasValidCredentials(): Promise<boolean>;
  getCredentials(): Promise<Credentials | null>;
  currentUser(): Promise<{ name: string; email: string; picture: string } | null>;
}

/** Additional operations for the page, which shows the sign-in window. */
export interface SignInDevice extends SignIn, Events<{ open: { url: string }; close: undefined }> {
  /** The user has closed the window. */
  closed(): Promise<void>;
}
