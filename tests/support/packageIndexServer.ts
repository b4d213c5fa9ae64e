/*
 * Serves wheels that are built in memory as a small package index on a free local port. `start`
 * packs each offer before the server listens, so the first request already finds all of them. A
 * client asks for a package, gets a list of files with their hashes, and then fetches a file
 * through its relative address.
 */
import { createHash } from 'node:crypto';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { ZipFile } from 'yazl';

interface Offer {
  files: Record<string, string>;
  requires?: string[];
  /** Default: "py3-none-any". */
  tags?: string;
}

/** A local index of Python packages, by "NAME-VERSION". */
export class PackageIndexServer {
  /** Names of files that are sent with changes. */
  readonly damaged = new Set<string>();
  private readonly wheels = new Map<string, Buffer>();
  private readonly server = createServer(({ url = '' }, response) => {
    // "/simple/demo/" gives the folder "simple" and the name "demo";
    // "/files/demo-1.0-py3-none-any.whl" gives "files" and the file name.
    const [, folder = '', name = ''] = url.split('/');
    const wheel = this.wheels.get(name);
    // The template turns the bytes into text and adds a character, while the listed hash still
    // belongs to the intact wheel, so a hash check fails.
    if (folder === 'files' && wheel) return response.end(this.damaged.has(name) ? `${wheel}!` : wheel);
    const files = [...this.wheels]
      .filter(([fileName]) => fileName.startsWith(`${name}-`))
      .map(([filename, content]) => ({
        filename,
        url: `../../files/${filename}`,
        hashes: { sha256: createHash('sha256').update(content).digest('hex') },
      }));
    response.writeHead(files.length ? 200 : 404).end(JSON.stringify({ files }));
  });

  static async start(offers: Record<string, Offer>): Promise<PackageIndexServer> {
    const index = new PackageIndexServer();
    for (const [name, offer] of Object.entries(offers)) {
      index.wheels.set(`${name}-${offer.tags ?? 'py3-none-any'}.whl`, await pack(name, offer));
    }
    await new Promise<void>((done) => index.server.listen(0, '127.0.0.1', done));
    return index;
  }

  get url(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}/simple`;
  }

  close(): void {
    this.server.closeAllConnections();
    this.server.close();
  }
}

async function pack(name: string, { files, requires = [] }: Offer): Promise<Buffer> {
  const facts = `${name}.dist-info`;
  // Only the first two parts count, so the name itself must have no hyphen: "demo-1.0" gives
  // "demo" and "1.0".
  const [title, version] = name.split('-');
  // The two empty strings end the last header line and add the blank line that closes the headers.
  const metadata = [`Name: ${title}`, `Version: ${version}`, ...requires.map((one) => `Requires-Dist: ${one}`), '', ''];
  const all: Record<string, string> = { ...files, [`${facts}/METADATA`]: metadata.join('\n') };
  // RECORD lists itself too, and leaves hash and size empty in each row, as in "demo.py,,".
  all[`${facts}/RECORD`] = [...Object.keys(all), `${facts}/RECORD`].map((path) => `${path},,\n`).join('');
  const zip = new ZipFile();
  for (const [path, content] of Object.entries(all)) zip.addBuffer(Buffer.from(content), path);
  zip.end();
  const parts: Buffer[] = [];
  for await (const part of zip.outputStream) parts.push(part as Buffer);
  return Buffer.concat(parts);
}
