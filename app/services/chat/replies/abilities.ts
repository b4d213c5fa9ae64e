import type { InferenceSettings } from '../../../models/User.ts';

type Engine = Pick<InferenceSettings, 'type' | 'modelPath'>;

const isCompiled = ({ type, modelPath }: Engine) => type === 'local' && /\.(pte|litertlm)$/i.test(modelPath);

/** Whether the engine can write its last reply anew. */
export const canRegenerate = (engine: Engine): boolean => !isCompiled(engine);

/** Whether the engine can write more at the end of its last reply. */
export const canContinue = (engine: Engine): boolean => engine.type === 'local' && !isCompiled(engine);
