import { withoutPage } from '../../phone/device/shared/withoutPage.ts';
import { connectPhone, type Phone } from '../../phone/ports/phone.ts';
import type { RunningApp } from './app.ts';
import { connectClient } from './client.ts';

/** The app's services run here, and their phone is the device process, also once that was killed and has started anew. */
export class RemotePhone {
  private client: Awaited<ReturnType<typeof connectClient>> | undefined;

  /** `onCall` hears of each call on its way. */
  constructor(
    private readonly app: RunningApp,
    private readonly onCall = () => {},
  ) {}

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

  /** Calls that wait for an answer fail, and so do those that follow. */
  async kill(): Promise<void> {
    await this.app.killDevice();
    const killed = this.client;
    this.client = undefined;
    killed?.fail('killed');
  }

  private async call(name: string, args: unknown[]): Promise<unknown> {
    if (!this.client) throw new Error('killed');
    this.onCall();
    return this.client.call(name, ...args);
  }
}
