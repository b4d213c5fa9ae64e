import type { SystemInfo } from '../../../phone/ports/system.ts';
import { APP_VERSION } from '../../config/release.ts';
import type { ModelBenchmarkRun } from '../database/BenchmarkTable.ts';
import { formatBytes } from '../utils/numbers.ts';

/** A run as plain text, for copying. */
export const benchmarkReport = (run: ModelBenchmarkRun, device: SystemInfo): string =>
  [
    'Benchmark report for:',
    run.modelName,
    '      ',
    `Veyra version: ${APP_VERSION}`,
    '',
    `Device Manufacturer: ${device.manufacturer}`,
    `Device Model: ${device.model}`,
    '',
    `Total RAM: ${(device.memoryBytes / 1e9).toFixed(2)}GB`,
    `Total Disk Space: ${formatBytes(device.diskBytes, 'en')}`,
    '',
    `Run Id: ${run.id}`,
    `Date: ${run.dateRun}`,
    `Time taken: ${run.timeTakenMs}ms`,
    `Prefill TPS: ${run.prefillTps}`,
    `Decode TPS: ${run.decodeTps}`,
    `Max RAM Usage: ${formatBytes(run.maxRam, 'en')}`,
    `Max CPU Usage: ${run.maxCpu.toFixed(0)}%`,
    `Hardware Acceleration: ${run.hardwareAcceleration || 'CPU'}`,
    `Layers Offloaded: ${run.ngl ?? -1}`,
    '',
    'Tested prompt:',
    run.prompt,
    '-'.repeat(32),
    '',
    `Anti-prompt: ${run.antiprompt}`,
    '',
    'Response:',
    run.response,
  ].join('\n');
