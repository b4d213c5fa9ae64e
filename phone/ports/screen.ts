export interface Screen {
  /** From 0 to 1. */
  getBrightness(): Promise<number>;
  setBrightness(brightness: number): Promise<void>;
}
