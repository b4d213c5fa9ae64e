/** The key in the store for the id of the biometric credential, which all browsers share. */
export const BIOMETRIC_KEY = 'phone-biometric-key';

export interface Biometrics {
  /** Whether this browser can check who the user is. */
  isOffered(): Promise<boolean>;
  /** Whether `authenticate` works in this browser. May ask the user to authenticate. */
  isEnrolled(): Promise<boolean>;
  /** Rejects with "not_enrolled" if nothing is enrolled. */
  authenticate(): Promise<void>;
  /** A description of the enrolled browser for the user. */
  enrolledIn(): Promise<string | null>;
}
