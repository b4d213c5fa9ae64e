/*
 * Posts one stored run, with details of the device and the app, as JSON to the configured server.
 * It fails if no server is set up or if the server refuses, and leaves it to the caller to ask for
 * consent and to show errors.
 */
import { phone } from '../../../phone/ports/phone.ts';
import { APP_VERSION } from '../../config/release.ts';
import { VEYRA_API_URL } from '../../config/services.ts';
import type { ModelBenchmarkRun } from '../database/BenchmarkTable.ts';
import { getTotalMemoryGB } from '../utils/hardware.ts';

/** Sends results to the server that collects them. */
export class BenchmarkService {
  static async shareBenchmarkResults(run: ModelBenchmarkRun): Promise<void> {
    if (!VEYRA_API_URL) throw new Error('No server for shared results is set up.');
    // Read when the run is shared, not when it was measured. The same holds for the app's version
    // below.
    const [device, memoryGB] = await Promise.all([phone.system.info(), getTotalMemoryGB()]);
    const answer = await phone.http.request({
      method: 'POST',
      url: `${VEYRA_API_URL}/benchmark`,
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({
        model_name: run.modelName,
        app_version: APP_VERSION,
        device_manufacturer: device.manufacturer,
        device_model: device.model,
        total_ram: memoryGB,
        total_disk_space: device.diskBytes,
        prefill_tps: run.prefillTps,
        decode_tps: run.decodeTps,
        ram_usage: run.maxRam,
        cpu_usage_percentage: run.maxCpu,
        hardware_acceleration: run.hardwareAcceleration,
        layers_offloaded: run.ngl,
        time_taken_milliseconds: run.timeTakenMs,
        prompt: run.prompt,
        response: run.response,
      }),
    });
    // The server's own words come first: a 400 with the body "Too old a version" gives just that
    // text. With an empty body the status and its text are used.
    if (!answer.ok) throw new Error(answer.body || `${answer.status} ${answer.statusText}`);
  }
}
