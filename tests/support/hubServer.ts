/*
 * Answers HTTP requests on a local port from lists in memory, which a test can change while the
 * server runs. A request is recorded first, then compared with the silent, failing and strange
 * paths in this order, and only then gets its normal answer. Listening must have begun before the
 * address is read or a character is published, because both need the port.
 */
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

export type PublishedCharacter = { id: number; name: string } & Record<string, unknown>;

/** A fake character hub with tags, search and download counter. It uses built-in pictures. */
export class HubServer {
  characters: PublishedCharacter[] = [];
  tags: string[] = [];
  /** Paths that answer with an error page. */
  readonly failing = new Set<string>();
  /** Paths that never answer. */
  readonly silent = new Set<string>();
  /** Other responses for some paths. */
  readonly strange = new Map<string, unknown>();
  /** Delay in milliseconds for searches with these words. */
  readonly slowTerms = new Map<string, number>();
  /** All requests with their queries, in their order. */
  readonly requests: string[] = [];
  private readonly server = createServer((request, response) => {
    // A failed answer, such as one for a picture that can't be read, cuts the connection, so the
    // client doesn't wait forever.
    this.answer(request, response).catch(() => response.destroy());
  });

  static async start(): Promise<HubServer> {
    const hub = new HubServer();
    // Port 0 lets the system choose a free port, so several servers can run side by side.
    await new Promise<void>((done) => hub.server.listen(0, '127.0.0.1', done));
    return hub;
  }

  get url(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  async close(): Promise<void> {
    // Closing waits for open connections, and those of silent paths would never end by themselves.
    this.server.closeAllConnections();
    await new Promise((done) => this.server.close(done));
  }

  /** Its pictures are those of a built-in character. */
  publish(character: PublishedCharacter, looksLike: string): void {
    const picture = (ending: string) => `${this.url}/pictures/${looksLike}${ending}.jpg`;
    const pictures = { imageUrl: picture(''), imageBgUrl: picture('_bg'), imageChatBgUrl: picture('_chatbg') };
    // The character comes last, so its own fields replace the defaults and even the pictures.
    this.characters.push({
      description: '',
      personality: '',
      creator: 'tests',
      downloads: 0,
      ...pictures,
      ...character,
    });
  }

  private async answer({ method, url = '' }: IncomingMessage, response: ServerResponse): Promise<void> {
    this.requests.push(`${method} ${url}`);
    // The path is compared without its query, so the sets and maps above need bare paths such as
    // "/character/tags".
    const { pathname, searchParams } = new URL(url, this.url);
    if (this.silent.has(pathname)) return;
    if (this.failing.has(pathname)) return void response.writeHead(404).end('<h1>Gone</h1>');
    if (this.strange.has(pathname)) return void response.end(JSON.stringify(this.strange.get(pathname)));
    if (pathname.startsWith('/pictures/')) {
      // "/pictures/Old%20Owl_bg.jpg" reads the file "OldOwl_bg.jpg".
      const name = decodeURIComponent(pathname.split('/').at(-1) ?? '').replaceAll(' ', '');
      return void response.end(await readFile(`app/assets/characters/${name}`));
    }
    if (pathname === '/character/tags') return void response.end(JSON.stringify(this.tags));
    if (pathname === '/character/v2/search') {
      const delay = this.slowTerms.get(searchParams.get('terms') ?? '') ?? 0;
      // The search runs after the delay, so it sees the characters of that moment. A later, faster
      // search can be answered first.
      setTimeout(() => response.end(JSON.stringify(this.search(searchParams))), delay);
      return;
    }
    response.writeHead(pathname.endsWith('/download-count') ? 200 : 404).end();
  }

  private search(query: URLSearchParams) {
    const terms = (query.get('terms') ?? '').toLowerCase();
    const tags = query.get('tags')?.split(',') ?? [];
    // The filter makes a new list, so sorting it leaves the order of the published characters
    // alone.
    const found = this.characters.filter(
      (one) => one.name.toLowerCase().includes(terms) && tags.every((tag) => String(one.tags).split(',').includes(tag)),
    );
    if (query.get('sort') === 'popular') found.sort((a, b) => Number(b.downloads) - Number(a.downloads));
    const offset = Number(query.get('offset'));
    // The total counts all matches, not the page: with 25 matches, offset 20 and range 10 give 5
    // characters and a total of 25.
    return { characters: found.slice(offset, offset + Number(query.get('range'))), total: found.length };
  }
}
