export interface Screen {
  /** 0 to 1. */
  getBrightness(): Promise<number>;
  setBrightness(brightness: number): Promise<void>;
}
