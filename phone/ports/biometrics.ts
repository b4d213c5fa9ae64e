export interface Biometrics {
  isEnrolled(): Promise<boolean>;
  /** Fails with "not_enrolled" alone when nothing is enrolled. */
  authenticate(): Promise<void>;
}
