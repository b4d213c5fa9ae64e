import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH, LOGS_PATH } from '../../config/folders.ts';
import {
  COMMUNITY_EXECUTORCH_LLM_MODELS,
  EXECUTORCH_LLM_MODELS,
  type ExecutorchModelEntry,
} from '../../models/executorchModels.ts';
import { tell } from '../utils/alerts.ts';

export interface ExecutorchModels {
  recommended: readonly ExecutorchModelEntry[];
  community: readonly ExecutorchModelEntry[];
}

/** The models that were compiled for a chip of this phone. */
export async function findExecutorchModels(): Promise<ExecutorchModels> {
  const chips = await phone.StableDiffusion.sdQnnGetSocs(`${APP_DATA_PATH}/executorch/libQnnHtp.so`);
  const fitting = (models: readonly ExecutorchModelEntry[]) =>
    models.filter(({ required_soc }) => chips.includes(required_soc));
  return { recommended: fitting(EXECUTORCH_LLM_MODELS), community: fitting(COMMUNITY_EXECUTORCH_LLM_MODELS) };
}

/** Hands the engine's log to another app. */
export async function exportLogs(): Promise<void> {
  const path = `${LOGS_PATH}/executorch.log`;
  try {
    if (await phone.files.exists(path)) await phone.share.open({ path: `file://${path}` });
    else tell('No logs', 'No Executorch logs found to export.');
  } catch (error) {
    tell('Error', 'Failed to share log file: {{error}}', { error });
  }
}
