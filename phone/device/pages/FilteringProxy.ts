import { createServer, type IncomingMessage, request as openHttp, type Server, type ServerResponse } from 'node:http';
import { type AddressInfo, connect, type Socket } from 'node:net';
import { pipeline } from 'node:stream';
import { type AllowedAddresses, checkedAddress, checkedLookup, hostIn, portOf } from '../shared/allowedAddresses.ts';
import { readableError } from '../shared/outgoing.ts';

/**
 * A proxy for the browser that opens foreign pages. It resolves every host name itself and only connects to allowed
 * addresses, for pages, their resources and web sockets.
 */
export class FilteringProxy {
  /** Connection errors by host. */
  readonly failures = new Map<string, Error>();
  private readonly server: Server;
  private readonly sockets = new Set<Socket>();

  private constructor(private readonly allowed: AllowedAddresses) {
    this.server = createServer((request, response) => this.forward(request, response))
      .on('connect', (request, socket: Socket, first) => this.tunnel(request, socket, first))
      .on('connection', (socket) => this.keep(socket));
  }

  static async open(allowed: AllowedAddresses): Promise<FilteringProxy> {
    const proxy = new FilteringProxy(allowed);
    await new Promise<void>((resolve, reject) => {
      proxy.server.on('error', reject).listen(0, '127.0.0.1', resolve);
    });
    return proxy;
  }

  get address(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  close(): void {
    this.server.close();
    for (const socket of this.sockets) socket.destroy();
  }

  private keep(socket: Socket): void {
    this.sockets.add(socket);
    // The browser may drop connections at any time.
    socket.on('error', () => {}).once('close', () => this.sockets.delete(socket));
  }

  /** Calls `act` if the address is allowed, and closes the connection otherwise. */
  private serve(socket: Socket, address: string, act: (url: URL, fail: (error: Error) => void) => void): void {
    const fail = (error: Error) => {
      if (URL.canParse(address)) this.failures.set(new URL(address).host, error);
      socket.destroy();
    };
    try {
      const url = checkedAddress(address, this.allowed);
      act(url, (error) => fail(readableError(error, url)));
    } catch (error) {
      fail(error as Error);
    }
  }

  private forward(request: IncomingMessage, response: ServerResponse): void {
    this.serve(request.socket, request.url ?? '', (url, fail) => {
      const { method, headers } = request;
      const outgoing = openHttp(url, { method, headers, agent: false, lookup: checkedLookup(url, this.allowed) });
      outgoing.on('error', fail).on('response', (answer) => {
        try {
          response.writeHead(answer.statusCode ?? 0, answer.rawHeaders);
          pipeline(answer, response, () => {});
        } catch (error) {
          // The server's headers may be invalid.
          fail(error as Error);
        }
      });
      outgoing.on('upgrade', (_answer, upgraded) => {
        upgraded.destroy();
        fail(new Error(`${url.host} does not answer as a web server`));
      });
      pipeline(request, outgoing, () => {});
    });
  }

  /** For HTTPS and web sockets. */
  private tunnel(request: IncomingMessage, socket: Socket, first: Buffer): void {
    this.serve(socket, `https://${request.url}`, (url, fail) => {
      const target = connect({ host: hostIn(url), port: portOf(url), lookup: checkedLookup(url, this.allowed) });
      this.keep(target);
      target.on('error', fail).once('connect', () => {
        socket.write('HTTP/1.1 200 Connected\r\n\r\n');
        target.write(first);
        pipeline(socket, target, socket, () => {});
      });
    });
  }
}
