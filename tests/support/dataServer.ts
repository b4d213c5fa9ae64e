import { createHash, randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { ZipFile } from 'yazl';
import { VEYRA_APPS } from '../../app/models/apps/VEYRA_APPS.ts';
import { imageModel } from './imageModel.ts';
import { intentModel } from './intentModel.ts';

const TINY_MODEL = readFileSync('tests/fixtures/tiny-chat.gguf');
const BLOCK = 1 << 14;

/** Minimal content of each archive. The others contain only a text file. */
const ARCHIVE_FILES: Record<string, Record<string, string | Uint8Array>> = {
  viduvuzureda: {
    'eco.json': JSON.stringify([
      { name: "King's Pawn Game", fen: 'rnbqkbnr/pppppppp/8/8/4P3/8/PPPP1PPP/RNBQKBNR b KQkq e3 0 1' },
    ]),
  },
  'executorch-v4': { 'gemma3_tokenizer.model': '' },
  agents_v4: intentModel({ alarm: 'alarm_set', groceries: 'lists_createoradd' }),
  'long-term-memory-v4': {
    'bge_quantized.onnx': '',
    'bge-m3-tokenizer.json': '{}',
    'bart-large-cnn/config.json': '{}',
    'gemma3-270m-knowledge-graph-Q8_0.gguf': TINY_MODEL,
  },
  'mobilevlm-v2': {
    'mobilevlm2-1.7b.gguf': TINY_MODEL,
    'mmproj-model-f16.gguf': readFileSync('tests/fixtures/tiny-chat-mmproj.gguf'),
  },
  sd: { 'cvtbase/readme.txt': 'Files for converted models.' },
  'voice-chat-v2': { 'kroko-en/en_decoder.onnx': '' },
  // Large enough to be interrupted.
  'sd/sd1_5-mnn': { ...imageModel(), 'unet/weights.pb': randomBytes(8 * BLOCK) },
};

/** Serves the data of all mini-apps, and a tiny chat model for any model name. */
export class DataServer {
  /** Requested paths with their range. */
  readonly requests: { path: string; range?: string }[] = [];
  /** A pause after every 16 KB. */
  pauseMs = 0;
  /** Names of files that are sent with errors. */
  readonly damaged = new Set<string>();
  /** Whether it also has archives of mini-apps. */
  hasArchives = true;
  /** Whether it provides the hashes of its files. */
  hasHashes = true;
  private readonly archives = new Map<string, Buffer>();
  private readonly server = createServer((request, response) => {
    this.answer(request, response).catch(() => response.destroy());
  });

  static async start(): Promise<DataServer> {
    const server = new DataServer();
    const names = VEYRA_APPS.map(({ additional_download_filename: name }) => name ?? '').filter(Boolean);
    for (const name of [...names, 'sd/sd1_5-mnn']) {
      server.archives.set(name, await pack(ARCHIVE_FILES[name] ?? { 'readme.txt': `The data of ${name}` }));
    }
    await new Promise<void>((done) => server.server.listen(0, '127.0.0.1', done));
    return server;
  }

  get url(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  async close(): Promise<void> {
    this.server.closeAllConnections();
    await new Promise((done) => this.server.close(done));
  }

  private fileAt(path: string): Buffer | undefined {
    const [, folder, name = ''] = /^\/([^/]+)\/(.+)$/.exec(path) ?? [];
    if (folder === 'models') return TINY_MODEL;
    return folder === 'app-data' && this.hasArchives ? this.archives.get(name.replace(/\.zip$/, '')) : undefined;
  }

  private async answer({ method, url: path = '', headers }: IncomingMessage, response: ServerResponse): Promise<void> {
    const file = this.fileAt(path.replace(/\.sha256$/, ''));
    if (!file || (path.endsWith('.sha256') && !this.hasHashes)) return void response.writeHead(404).end();
    if (method === 'HEAD') return void response.end();
    const hash = createHash('sha256').update(file).digest('hex');
    if (path.endsWith('.sha256')) return void response.end(`${hash}  ${path.slice(path.lastIndexOf('/') + 1)}\n`);

    this.requests.push({ path, range: headers.range });
    const from = Number(/^bytes=(\d+)-$/.exec(headers.range ?? '')?.[1] ?? 0);
    if (from) response.setHeader('content-range', `bytes ${from}-${file.length - 1}/${file.length}`);
    response.writeHead(from ? 206 : 200, { etag: `"${hash}"`, 'content-length': file.length - from });
    const isDamaged = this.damaged.has(path.slice(path.lastIndexOf('/') + 1));
    for (let at = from; at < file.length && !response.destroyed; at += BLOCK) {
      const block = file.subarray(at, at + BLOCK);
      response.write(isDamaged ? Buffer.alloc(block.length) : block);
      if (this.pauseMs) await sleep(this.pauseMs);
    }
    response.end();
  }
}

async function pack(files: Record<string, string | Uint8Array>): Promise<Buffer> {
  const zip = new ZipFile();
  for (const [name, content] of Object.entries(files)) zip.addBuffer(Buffer.from(content), name);
  zip.end();
  const parts: Buffer[] = [];
  for await (const part of zip.outputStream) parts.push(part as Buffer);
  return Buffer.concat(parts);
}
