import type { InferenceSettings } from '../../models/User.ts';

/** Without a model no chat can begin. */
export const isModelChosen = ({ type, modelPath }: InferenceSettings) => type !== 'local' || modelPath !== '';
