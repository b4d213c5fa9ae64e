export interface Live2DExpression {
  name: string;
  /** Relative to the model's folder, with a leading "/". */
  file: string;
}

export interface Live2DModel {
  /** Also the name of its folder. */
  name: string;
  folderPath: string;
  expressions: Live2DExpression[];
  /** Offset from the centre, to the right and up. */
  x: number;
  y: number;
  scale: number;
  /** The labels that trigger each expression, separated by ",". */
  sentimentsMap: Record<string, string>;
}

/** The models of the two built-in Live2D characters. */
export const LIVE2D_PRESET_MODEL_NAMES: readonly string[] = ['mao_pro', 'chitose'];

/** The first expression whose list contains the label. */
export const expressionFor = ({ sentimentsMap }: Live2DModel, label: string): string | undefined =>
  Object.keys(sentimentsMap).find((name) => String(sentimentsMap[name]).split(',').includes(label));
