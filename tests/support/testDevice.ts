import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { afterAll } from 'vitest';
import { createDevice, type Device } from '../../phone/device/device.ts';
import { withoutPage } from '../../phone/device/shared/withoutPage.ts';
import { connectPhone } from '../../phone/ports/phone.ts';

/** A real device with a temporary folder, in this process. */
export async function startDevice(dataFolder: string): Promise<Device> {
  return createDevice({ dataFolder, assetsFolder: resolve('app/assets'), checks: true, services: {} });
}

// Setup of all tests without a page: `phone` is a separate device for each test file.
const folder = await mkdtemp(join(tmpdir(), 'veyra-'));
export const device = await startDevice(folder);
connectPhone({ ...withoutPage(), ...device.ports });

afterAll(async () => {
  await device.close();
  await rm(folder, { recursive: true, force: true });
});
