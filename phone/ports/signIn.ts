import type { Events } from './events.ts';

export interface Credentials {
  accessToken: string;
}

export interface SignIn {
  /** Null when closed or failed. */
  signIn(request: { scope: string; audience: string }): Promise<Credentials | null>;
  signOut(): Promise<void>;
  hasValidCredentials(): Promise<boolean>;
  getCredentials(): Promise<Credentials | null>;
  currentUser(): Promise<{ name: string; email: string; picture: string } | null>;
}

/** What the device adds for the page, which owns the sign-in window. */
export interface SignInDevice extends SignIn, Events<{ open: { url: string }; close: undefined }> {
  /** The user closed the window. */
  closed(): Promise<void>;
}
