/*
 * Prepares the test device so that memories can be made with tiny local models. The folders come
 * first, then the embedding model and the summariser, and last a chat fixture that the saved
 * inference settings point to.
 */
import { readFile } from 'node:fs/promises';
import { DEFAULT_INFERENCE_SETTINGS } from '../../app/models/User.ts';
import { LTM_KG_MODEL } from '../../app/services/memory/LTM_KG_MODEL.ts';
import { UserSettingsService } from '../../app/services/settings/UserSettingsService.ts';
import { makeStartFolders } from '../../app/services/startup/storageFolders.ts';
import { phone } from '../../phone/ports/phone.ts';
import { installEmbeddingModel } from './embeddingModel.ts';
import { installSummariser } from './summariserModel.ts';

const CHAT_MODEL = '/documents/models/tiny-chat.gguf';

/** Tiny versions of all models for memories. They know these words, and the summary is the beginning of the text. */
export async function installMemoryModels(meanings: string[][]): Promise<void> {
  await makeStartFolders();
  await installEmbeddingModel(meanings);
  await installSummariser(200);
  const model = await readFile('tests/fixtures/tiny-chat.gguf');
  await phone.files.makeFolder('/documents/models');
  // Both paths get the same bytes, so a single fixture stands in for two models.
  for (const path of [LTM_KG_MODEL, CHAT_MODEL]) await phone.files.writeBytes(path, model);
  // Everything but the engine type and the model path keeps its default value.
  const engine = { ...DEFAULT_INFERENCE_SETTINGS, type: 'local' as const, modelPath: CHAT_MODEL };
  await UserSettingsService.saveInferenceSettings(engine);
}
