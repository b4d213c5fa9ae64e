/**
 * Live2D's own library. It isn't included. The user puts it into the data folder under this name. The device serves it
 * under the same name.
 */
export const LIVE2D_CORE = 'live2dcubismcore.min.js';

/** Controls the Live2D figure that is shown. */
export interface RNCubism {
  /** Moves the mouth as if the figure were speaking. */
  startLipSync(): void;
  stopLipSync(): void;
  /** Shows an expression by name. Ignores unknown names. */
  setExpression(name: string): void;
  setModelScale(scale: number): void;
  /** 1 is half the height of the view. Positive values move right and up. */
  setModelTranslateX(distance: number): void;
  setModelTranslateY(distance: number): void;
}

/** Properties of the view "CubismView", in addition to the usual ones. */
export interface CubismViewProps {
  /** Contains one folder for each model. */
  modelPath: string;
  modelDirectoryName: string;
  /** A picture behind the figure. "" shows none. */
  backgroundImagePath: string;
  onLoad?: () => void;
  /** The message is written for the user. */
  onError?: (event: { nativeEvent: { message: string } }) => void;
}
