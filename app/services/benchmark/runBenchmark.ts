/*
 * Sends one prompt to one model in a fresh session and merges timing, peak usage and hardware
 * settings into a record without an id. Settings are read first; then usage is watched, the
 * session starts and the prompt is asked. Cleanup runs in reverse order, even after an error.
 * Storing is a separate step, which gives the record its id.
 */
import { t } from '../../i18n/translation.ts';
import { VEYRA } from '../../models/characters/CHARACTERS.ts';
import type { InferenceSettings } from '../../models/User.ts';
import { findPromptFormat } from '../chat/prompts/bestPromptFormat.ts';
import { getSamplerSettings } from '../chat/replies/samplerSettings.ts';
import { startREPL } from '../chat/replies/startREPL.ts';
import type { ModelBenchmarkRun } from '../database/BenchmarkTable.ts';
import { Database } from '../database/Database.ts';
import type { LocalModelEntry } from '../engines/localModels.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { askModel } from './askModel.ts';
import { watchUsage } from './watchUsage.ts';

const MAX_REPLY_TOKENS = 200;

export type BenchmarkResult = Omit<ModelBenchmarkRun, 'id'>;

/** Measures the reply of one model to one prompt, without a prompt cache. */
export async function runBenchmark(
  model: LocalModelEntry,
  prompt: string,
  show: (status: string) => void,
): Promise<BenchmarkResult> {
  const { name } = model;
  // Neither call needs the other's result, so they run side by side, and a failure in either ends
  // the run before a session starts.
  const [setUp, hardware] = await Promise.all([setUpFor(model), hardwareFor(model)]);
  show(t('Running benchmark for {{name}}. Processing prompt...', { name }));
  const measured = await measure(setUp, name, prompt, () =>
    show(t('Running benchmark for {{name}}. Generating response...', { name })),
  );
  show(t('Done running benchmark for {{name}}', { name }));
  return {
    modelName: name,
    dateRun: new Date().toISOString(),
    prompt,
    antiprompt: setUp.promptSettings.antiprompt,
    ...measured,
    ...hardware,
  };
}

async function setUpFor({ name, path }: LocalModelEntry): Promise<InferenceSettings> {
  const [current] = await UserSettingsService.getInferenceSettings();
  if (!current) throw new Error('Inference settings not set');
  const promptSettings = await findPromptFormat(path, name, current.promptSettings);
  // The spread comes first, so the tested model's type, path and prompt format replace those of
  // the current settings, while the other values stay.
  return { ...current, type: 'local', modelPath: path, promptSettings };
}

async function hardwareFor({ path }: LocalModelEntry) {
  // The check ignores case and skips the stored settings: `/m/A.PTE` gives 'qualcomm' and -1.
  if (path.toLowerCase().includes('.pte')) return { hardwareAcceleration: 'qualcomm', ngl: -1 };
  const { GPU_DEVICE, NGL } = UserSettingKey;
  const settings = await UserSettingsService.getMultipleSettings([GPU_DEVICE, NGL]);
  return { hardwareAcceleration: settings[GPU_DEVICE] || 'cpu', ngl: settings[NGL] };
}

async function measure(inferenceSettings: InferenceSettings, name: string, prompt: string, onAsked: () => void) {
  // The id is used in file names, and the name of a linked model may contain slashes.
  const id = `benchmark_${name.replace(/[\\/]/g, '_')}`;
  // Watching begins before the session, so the peaks include its start, whereas the time taken
  // doesn't.
  const usage = await watchUsage();
  try {
    const service = await startREPL({
      sessionId: id,
      // Without a cache, so that later runs are not faster.
      isTemporary: true,
      promptCacheId: '',
      systemPrompt: '',
      inferenceSettings,
      history: [],
      character: VEYRA,
      greeting: null,
      samplerPreset: { ...(await getSamplerSettings()), maxResponseLength: MAX_REPLY_TOKENS },
      onReady: () => {},
    });
    const began = Date.now();
    try {
      const answer = await askModel(service, prompt, onAsked);
      // Properties are evaluated in order: the time is fixed before `peaks`, which may wait 600 ms
      // for a first report. In the other order, a very short run would appear longer.
      return { ...answer, timeTakenMs: Date.now() - began, ...(await usage.peaks()) };
    } finally {
      service.dispose();
    }
  } finally {
    usage.end();
  }
}

export async function storeRun(run: BenchmarkResult): Promise<ModelBenchmarkRun> {
  const database = await Database.getInstance();
  const [inserted] = await database.insertModelBenchmarkRun(run);
  // The row is read back so that the caller gets it as stored, with its id.
  const stored = await database.findModelBenchmarkRunById(inserted?.insertId as number);
  if (!stored) throw new Error('Failed to retrieve saved benchmark run');
  return stored;
}
