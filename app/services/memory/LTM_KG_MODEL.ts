import { LTM_PATH } from '../../config/folders.ts';

/** Draws graphs of what was said. */
export const LTM_KG_MODEL = `${LTM_PATH}/gemma3-270m-knowledge-graph-Q8_0.gguf`;
