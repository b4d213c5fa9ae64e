import type { CTranslate2 } from '../ports/CTranslate2.ts';
import type { Path } from '../ports/paths.ts';
import type { CTranslate2Process } from './CTranslate2/ctranslate2.child.ts';
import type { DeviceContext } from './context.ts';
import { requireOnnxRuntime } from './shared/onnxRuntime.ts';
import { WorkerProcess } from './shared/WorkerProcess.ts';

/**
 * Unused models stay loaded for this time. A summariser needs up to 2 GB, and only background work waits for it to load
 * again.
 */
const UNUSED_MS = 5 * 60_000;

export function createCTranslate2({ appPaths, page, modelProcesses, onClose }: DeviceContext): CTranslate2 {
  const start = () => new WorkerProcess<CTranslate2Process>('ctranslate2.child', modelProcesses);
  // Translations don't wait for summaries, which have a low priority.
  const processes = { translate: start(), summarise: start() };
  const all = Object.values(processes);
  let unused: NodeJS.Timeout | undefined;
  const endIdle = () => {
    for (const models of all) if (models.isIdle) void models.end();
  };
  // Queued summaries continue without a page.
  page.on('detached', endIdle);
  onClose(async () => {
    clearTimeout(unused);
    await Promise.all(all.map((models) => models.end()));
  });

  const write = async (operation: keyof typeof processes, folder: Path, text: string) => {
    requireOnnxRuntime();
    const realFolder = await appPaths.realFile(folder);
    clearTimeout(unused);
    try {
      return await processes[operation].call(operation, realFolder, text);
    } finally {
      clearTimeout(unused);
      unused = setTimeout(endIdle, UNUSED_MS).unref();
    }
  };
  return {
    async load_opusmt(folder) {
      await write('translate', folder, '');
    },
    translate_opusmt: (folder, sentence) => write('translate', folder, sentence),
    summarise_bart: (folder, text) => write('summarise', folder, text),
    async release_model(folder) {
      const realFolder = await appPaths.real(folder);
      await Promise.all(all.map((models) => models.isRunning && models.call('release', realFolder)));
    },
  };
}
