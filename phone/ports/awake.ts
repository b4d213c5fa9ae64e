export interface Awake {
  /** The screen stays on until every holder has released it. */
  hold(holder: string): Promise<void>;
  release(holder: string): Promise<void>;
}
