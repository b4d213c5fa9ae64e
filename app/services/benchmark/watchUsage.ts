import { phone } from '../../../phone/ports/phone.ts';
import { sleep } from '../utils/values.ts';

const MEGABYTE = 1_048_576;
/** The monitor reports twice a second. */
const REPORT_MS = 600;

/** The most that the models use, from now until `end`. */
export async function watchUsage() {
  const cores = Math.max(1, await phone.LlamaCpp.getNumberOfCPUCores());
  const peaks = { maxRam: 0, maxCpu: 0 };
  const stopListening = phone.monitor.on('update', ({ usedRam, usedCpu }) => {
    peaks.maxRam = Math.max(peaks.maxRam, usedRam * MEGABYTE);
    peaks.maxCpu = Math.max(peaks.maxCpu, usedCpu / cores);
  });
  await phone.monitor.start({ cpu: true });
  return {
    /** In bytes, and in percent of the whole processor. */
    async peaks() {
      // What was over sooner still waits for its first report.
      if (!peaks.maxRam) await sleep(REPORT_MS);
      return peaks;
    },
    end() {
      stopListening();
      phone.monitor.stop().catch(console.error);
    },
  };
}
