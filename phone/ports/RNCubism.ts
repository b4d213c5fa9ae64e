/**
 * Live2D's own library, which draws the figures. Only the user can bring it: it lies under this name in the data folder,
 * and the device serves it under the same.
 */
export const LIVE2D_CORE = 'live2dcubismcore.min.js';

/** Moves the Live2D figure that is drawn: one state for whichever it is. Nobody waits for these. */
export interface RNCubism {
  /** The mouth moves as if the figure spoke. */
  startLipSync(): void;
  stopLipSync(): void;
  /** An expression of the figure, by its name; one that it doesn't know changes nothing. */
  setExpression(name: string): void;
  setModelScale(scale: number): void;
  /** 1 is half the height of the view; to the right and up. */
  setModelTranslateX(distance: number): void;
  setModelTranslateY(distance: number): void;
}

/** What the view "CubismView" is given, beside what every view takes. */
export interface CubismViewProps {
  /** The folder with a folder for each model. */
  modelPath: string;
  modelDirectoryName: string;
  /** A picture behind the figure; "" for none. */
  backgroundImagePath: string;
  onLoad?: () => void;
  /** The message is for the user. */
  onError?: (event: { nativeEvent: { message: string } }) => void;
}
