import type { InferenceSettings } from '../../../models/User.ts';

const ONLY_LOCAL = 'Due to technical limitations, roleplay only supports local GGUF or PTE models.';
const NO_MODEL = 'No model is selected yet. Choose one in the inference settings.';
const OTHER_FILE = 'Model path must be a .gguf or .pte file';
const NO_MODEL_FILE = 'failed to initialize llama model';
const NO_EMBEDDINGS = 'Embedding model not found';

/** Why no scene can be played with this engine; undefined when one can. */
export function findStageProblem({ type, modelPath }: Pick<InferenceSettings, 'type' | 'modelPath'>) {
  if (type !== 'local') return ONLY_LOCAL;
  if (!modelPath) return NO_MODEL;
  return /\.(gguf|pte)$/.test(modelPath) ? undefined : OTHER_FILE;
}

/** What a scene that didn't begin lacks; undefined when it is something else. */
export function findLack(engineError: string): 'model' | 'mini-app' | undefined {
  if (engineError.startsWith(NO_EMBEDDINGS)) return 'mini-app';
  const isModel = [ONLY_LOCAL, NO_MODEL, OTHER_FILE].includes(engineError) || engineError.includes(NO_MODEL_FILE);
  return isModel ? 'model' : undefined;
}
