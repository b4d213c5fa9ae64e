import { Emitter } from '../ports/events.ts';
import type { AppPaths } from './shared/AppPaths.ts';

/** What the device was started with. */
export interface DeviceConfig {
  /** Everything that lasts lies below this folder of the machine. */
  dataFolder: string;
  /** Files shipped with the app. */
  assetsFolder: string;
  /** Opens the control port. */
  checks: boolean;
  /** Service addresses, as the app's configuration names them. */
  services: Record<string, string>;
}

/** Whether a page is connected. There is at most one. */
export class PageLink extends Emitter<{ attached: undefined; detached: undefined }> {
  attached = false;

  attach() {
    this.attached = true;
    this.emit('attached', undefined);
  }

  /** The page has reloaded, closed or been replaced. Ports end what only that page needed. */
  detach() {
    this.attached = false;
    this.emit('detached', undefined);
  }
}

/** What every port of the device is made from. */
export interface DeviceContext {
  config: DeviceConfig;
  appPaths: AppPaths;
  page: PageLink;
  /** The base URL of stored files. It contains a key that is valid for files only. */
  fileAddresses: { base: string };
  /** The device's own ports. Requests of the app must not reach them. */
  ownPorts: Set<number>;
  /** Permissions that were set through the control port. For all others the ports decide. */
  permissionAnswers: Map<string, boolean>;
  /** Process ids of everything that runs models. */
  modelProcesses: Set<number>;
  /** Adds a step for the device's shutdown. The last one added runs first. */
  onClose(step: () => void | Promise<void>): void;
}
