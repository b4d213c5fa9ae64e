/*
 * Describes the computer it runs on in the fields of a phone, with values from `node:os` and the
 * disk of the data folder. Values passed to `report` are kept in the closure and win over the
 * measured ones.
 */
import { statfs } from 'node:fs/promises';
import { arch, cpus, machine, release, type as systemName, totalmem } from 'node:os';
import type { System, SystemInfo } from '../ports/system.ts';
import type { DeviceContext } from './context.ts';

export interface DeviceSystem extends System {
  /** Overrides values, for tests. */
  report(info: Partial<SystemInfo>): void;
}

export function createSystem({ config }: DeviceContext): DeviceSystem {
  let reported: Partial<SystemInfo> = {};
  return {
    async info() {
      const disk = await statfs(config.dataFolder);
      return {
        platform: 'android',
        manufacturer: systemName(),
        model: cpus()[0]?.model.trim() || machine(),
        deviceId: machine(),
        product: release(),
        hardware: arch(),
        memoryBytes: totalmem(),
        diskBytes: disk.blocks * disk.bsize,
        ...reported,
      };
    },
    // A page knows its user's languages better.
    async locales() {
      return [{ languageCode: new Intl.Locale(Intl.DateTimeFormat().resolvedOptions().locale).language }];
    },
    report(info) {
      // Adds to earlier reports. A field given as undefined still hides the measured value,
      // because the spread copies it.
      reported = { ...reported, ...info };
    },
  };
}
