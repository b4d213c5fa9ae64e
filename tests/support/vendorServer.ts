/*
 * Runs an HTTP server on the local machine that answers from fields which a test may change at any
 * time, and records what it was sent. A refusal comes before all routes, so refused requests
 * aren't recorded. `start()` must finish before `url` is read, as the port is unknown until then.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';

/** A fake Veyra server with the endpoints for mini-apps and agents. */
export class VendorServer {
  horoscopes: unknown = [
    { sign: 'aries', horoscope: 'The hill is steep today.', horoscopeText: 'The ram climbs slowly.' },
    { sign: 'taurus', horoscope: 'Stay where the grass is.', horoscopeText: 'The bull rests.' },
    {
      sign: 'gemini',
      horoscope: 'Two paths lead to the lake.',
      horoscopeText: 'The twins whisper: take the left one.',
    },
  ];
  /** If set, all requests are rejected. */
  refusal: { status: number; body: string } | null = null;
  readonly shared: Record<string, unknown>[] = [];
  /** Data for agents by the last part of the address, and the requests for them. */
  found: Record<string, unknown> = {};
  /**
   * The full addresses, including their queries.
   */
  readonly searches: string[] = [];
  private readonly server = createServer(async (request, response) => {
    if (this.refusal) return void response.writeHead(this.refusal.status).end(this.refusal.body);
    if (request.url === '/horoscope/get-horoscopes') return void response.end(JSON.stringify(this.horoscopes));
    // `/mcp/news?q=sea` gives `news`. A service without an entry in `found` gets an empty answer
    // with status 200.
    const [, service] = /^\/mcp\/([^?]+)/.exec(request.url ?? '') ?? [];
    if (service) {
      this.searches.push(request.url ?? '');
      return void response.end(JSON.stringify(this.found[service]));
    }
    if (request.url !== '/benchmark' || request.method !== 'POST') return void response.writeHead(404).end();
    // Stored before the answer is sent, so a client that has its 201 can rely on the entry being
    // here.
    this.shared.push(JSON.parse(await text(request)));
    response.writeHead(201).end();
  });

  static async start(): Promise<VendorServer> {
    const vendor = new VendorServer();
    // Port 0 lets the system choose a free one.
    await new Promise<void>((done) => vendor.server.listen(0, '127.0.0.1', done));
    return vendor;
  }

  get url(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  async close(): Promise<void> {
    // Otherwise `close` would wait for connections that are still open.
    this.server.closeAllConnections();
    await new Promise((done) => this.server.close(done));
  }
}
