import { Emitter } from '../ports/events.ts';
import type { Places } from './shared/places.ts';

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

/** The page, as the device sees it: there is one, or there is none. */
export class PageLink extends Emitter<{ attached: undefined; detached: undefined }> {
  attached = false;

  attach() {
    this.attached = true;
    this.emit('attached', undefined);
  }

  /** The page reloads, closes or gives way to another: its loops, sounds and monitors end here. */
  detach() {
    this.attached = false;
    this.emit('detached', undefined);
  }
}

/** What every port of the device is made from. */
export interface DeviceContext {
  config: DeviceConfig;
  places: Places;
  page: PageLink;
  /** Where the server serves files: an address with a key of its own, which opens nothing else. */
  fileAddresses: { base: string };
  /** Ports of this machine on which the device itself listens: no request of the app may reach them. */
  ownPorts: Set<number>;
  /** What the control port says about permissions, "appearOnTop" among them; whatever is missing here, a port decides. */
  permissionAnswers: Map<string, boolean>;
  /** Process ids of everything that runs models. */
  modelProcesses: Set<number>;
  /** Steps that end what a port runs; the newest first. */
  onClose(step: () => void | Promise<void>): void;
}
