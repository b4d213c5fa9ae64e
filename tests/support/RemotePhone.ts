import { setTimeout as pause } from 'node:timers/promises';
import { withoutPage } from '../../phone/device/shared/withoutPage.ts';
import { connectPhone, type Phone } from '../../phone/ports/phone.ts';
import type { RunningApp } from './app.ts';
import { connectClient } from './client.ts';

/** Runs the app's services here, connected to a device process. It reconnects after a restart of the device. */
export class RemotePhone {
  private client: Awaited<ReturnType<typeof connectClient>> | undefined;
  /** Number of all calls to the device. */
  private calls = 0;
  private onCall = () => {};

  constructor(private readonly app: RunningApp) {}

  async connect(): Promise<void> {
    const { port, hash } = new URL(this.app.address);
    this.client = await connectClient(Number(port), hash.slice(1));
    const ports = this.client.ports.map((name) => {
      const get = (_: object, operation: string) =>
        operation === 'then' ? undefined : (...args: unknown[]) => this.call(`${name}.${operation}`, args);
      return [name, new Proxy({}, { get })];
    });
    connectPhone({ ...(Object.fromEntries(ports) as Phone), ...withoutPage() });
  }

  /** Pending calls and all later ones fail. */
  async kill(): Promise<void> {
    await this.app.killDevice();
    const killed = this.client;
    this.client = undefined;
    killed?.fail('killed');
  }

  /** Returns the number of calls. */
  async count(work: () => Promise<unknown>): Promise<number> {
    const before = this.calls;
    await work();
    return this.calls - before;
  }

  /** Kills the device after this number of calls, and restarts it. */
  async cutOff(work: () => Promise<unknown>, calls: number): Promise<void> {
    const last = this.calls + calls;
    const reached = new Promise<void>((resolve) => {
      this.onCall = () => void (this.calls >= last && resolve());
    });
    const end = work().catch(() => {});
    await Promise.race([reached, end]);
    await pause(Math.random() * 10);
    await this.kill();
    await end;
    await this.app.startDevice();
    await this.connect();
  }

  private async call(name: string, args: unknown[]): Promise<unknown> {
    if (!this.client) throw new Error('killed');
    this.calls++;
    this.onCall();
    return this.client.call(name, ...args);
  }
}
