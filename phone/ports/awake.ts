export interface Awake {
  /** The screen stays on while any holder is left. */
  hold(holder: string): Promise<void>;
  release(holder: string): Promise<void>;
}
