import { createServer, type IncomingMessage, request as openHttp, type Server, type ServerResponse } from 'node:http';
import { type AddressInfo, connect, type Socket } from 'node:net';
import { pipeline } from 'node:stream';
import { plainError } from '../shared/outgoing.ts';
import { checkedAddress, checkedLookup, portOf, type Reach } from '../shared/reach.ts';

/**
 * The one way out for a browser that shows foreign pages: a proxy that looks every name up itself, for pages, their
 * parts and their sockets alike, and connects to the very address that it has checked.
 */
export class Gate {
  /** Why connections came to nothing, by host. */
  readonly failures = new Map<string, Error>();
  private readonly server: Server;
  private readonly sockets = new Set<Socket>();

  private constructor(private readonly reach: Reach) {
    this.server = createServer((request, response) => this.forward(request, response))
      .on('connect', (request, socket: Socket, first) => this.tunnel(request, socket, first))
      .on('connection', (socket) => this.keep(socket));
  }

  static async open(reach: Reach): Promise<Gate> {
    const gate = new Gate(reach);
    await new Promise<void>((resolve, reject) => {
      gate.server.on('error', reject).listen(0, '127.0.0.1', resolve);
    });
    return gate;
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
    // The browser drops connections as it likes.
    socket.on('error', () => {}).once('close', () => this.sockets.delete(socket));
  }

  /** Ends the connection that `act` is to serve when there is nothing to serve it with. */
  private serve(socket: Socket, address: string, act: (url: URL, fail: (error: Error) => void) => void): void {
    const fail = (error: Error) => {
      if (URL.canParse(address)) this.failures.set(new URL(address).host, error);
      socket.destroy();
    };
    try {
      const url = checkedAddress(address, this.reach);
      act(url, (error) => fail(plainError(error, url)));
    } catch (error) {
      fail(error as Error);
    }
  }

  private forward(request: IncomingMessage, response: ServerResponse): void {
    this.serve(request.socket, request.url ?? '', (url, fail) => {
      const { method, headers } = request;
      const outgoing = openHttp(url, { method, headers, agent: false, lookup: checkedLookup(url, this.reach) });
      outgoing.on('error', fail).on('response', (answer) => {
        try {
          response.writeHead(answer.statusCode ?? 0, answer.rawHeaders);
          pipeline(answer, response, () => {});
        } catch (error) {
          // Servers may send what no server may send.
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

  /** What is encrypted, and web sockets. */
  private tunnel(request: IncomingMessage, socket: Socket, first: Buffer): void {
    this.serve(socket, `https://${request.url}`, (url, fail) => {
      const host = url.hostname.replace(/^\[|\]$/g, '');
      const target = connect({ host, port: portOf(url), lookup: checkedLookup(url, this.reach) });
      this.keep(target);
      target.on('error', fail).once('connect', () => {
        socket.write('HTTP/1.1 200 Connected\r\n\r\n');
        target.write(first);
        pipeline(socket, target, socket, () => {});
      });
    });
  }
}
