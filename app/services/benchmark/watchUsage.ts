import { phone } from '../../../phone/ports/phone.ts';
import { sleep } from '../utils/values.ts';

const MEGABYTE = 1_048_576;
/** The monitor reports twice a second. */
const REPORT_MS = 600;

/** Measures the maximum use of memory and processor, from now until `end`. */
export async function watchUsage() {
  const cores = Math.max(1, await phone.LlamaCpp.getNumberOfCPUCores());
  const peaks = { maxRam: 0, maxCpu: 0 };
  const stopListening = phone.monitor.on('update', ({ usedRam, usedCpu }) => {
    peaks.maxRam = Math.max(peaks.maxRam, usedRam * MEGABYTE);
    peaks.maxCpu = Math.max(peaks.maxCpu, usedCpu / cores);
  });
  await phone.monitor.start({ cpu: true });
  return {
    /** Memory in bytes, processor in percent of all cores. */
    async peaks() {
      // A very short run must wait for the first report.
      if (!peaks.maxRam) await sleep(REPORT_MS);
      return peaks;
    },
    end() {
      stopListening();
      phone.monitor.stop().catch(console.error);
    },
  };
}
