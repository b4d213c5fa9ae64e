export interface Live2DExpression {
  name: string;
  /** Below the model's folder, with a leading "/". */
  file: string;
}

export interface Live2DModel {
  /** Its folder's name too. */
  name: string;
  folderPath: string;
  expressions: Live2DExpression[];
  /** How far it stands from the middle, to the right and up. */
  x: number;
  y: number;
  scale: number;
  /** The labels that bring each expression about, joined by ",". */
  sentimentsMap: Record<string, string>;
}

/** The models of the two built-in Live2D characters. */
export const LIVE2D_PRESET_MODEL_NAMES: readonly string[] = ['mao_pro', 'chitose'];

/** The first expression whose list has the label. */
export const expressionFor = ({ sentimentsMap }: Live2DModel, label: string): string | undefined =>
  Object.keys(sentimentsMap).find((name) => String(sentimentsMap[name]).split(',').includes(label));
