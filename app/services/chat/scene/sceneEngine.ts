import type { InferenceSettings } from '../../../models/User.ts';

const ONLY_LOCAL = 'Due to technical limitations, roleplay only supports local GGUF or PTE models.';
const NO_MODEL = 'No model is selected yet. Choose one in the inference settings.';
const OTHER_FILE = 'Model path must be a .gguf or .pte file';

/** Why scenes can't use this engine; undefined when they can. */
export function findEngineProblem({ type, modelPath }: Pick<InferenceSettings, 'type' | 'modelPath'>) {
  if (type !== 'local') return ONLY_LOCAL;
  if (!modelPath) return NO_MODEL;
  return /\.(gguf|pte)$/.test(modelPath) ? undefined : OTHER_FILE;
}
