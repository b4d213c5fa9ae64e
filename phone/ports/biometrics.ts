/** Under this name the store keeps the id of the biometric credential. All browsers share it. */
export const BIOMETRIC_KEY = 'phone-biometric-key';

export interface Biometrics {
  /** Whether `authenticate` works in this browser from now on. That may ask who it is. */
  isEnrolled(): Promise<boolean>;
  /** Fails with "not_enrolled" alone when nothing is enrolled. */
  authenticate(): Promise<void>;
  /** The browser that was enrolled, for the user to find it. */
  enrolledIn(): Promise<string | null>;
}
