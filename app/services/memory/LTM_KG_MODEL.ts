import { LTM_PATH } from '../../config/folders.ts';

/** The model that extracts knowledge graphs from conversations. */
export const LTM_KG_MODEL = `${LTM_PATH}/gemma3-270m-knowledge-graph-Q8_0.gguf`;
