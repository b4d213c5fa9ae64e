/*
 * Answers HTTP requests with a file from disk, whole or in part, or with a bare status when there
 * is nothing to send. The headers are set step by step before the status is written, so that 304
 * and 416 carry them too. The range then decides between 200 and 206, and the file is streamed.
 * The path is used as given, so what may be read is up to the caller.
 */
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname } from 'node:path';
import { pipeline } from 'node:stream/promises';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.webmanifest': 'application/manifest+json',
  '.txt': 'text/plain; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
  '.gif': 'image/gif',
  '.woff2': 'font/woff2',
  '.woff': 'font/woff',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.ogg': 'audio/ogg',
  '.riv': 'application/octet-stream',
};

/** Sends a file, or the requested range of it. */
export async function sendFile(
  request: IncomingMessage,
  response: ServerResponse,
  file: string,
  cacheControl: string,
): Promise<void> {
  const found = await stat(file).catch(() => undefined);
  if (!found?.isFile()) return refuse(response, 404);
  response.setHeader('Content-Type', TYPES[extname(file).toLowerCase()] ?? 'application/octet-stream');
  response.setHeader('Cache-Control', cacheControl);
  response.setHeader('Accept-Ranges', 'bytes');
  // Size and time of change stand for the content, so a 304 needs no reading of the file.
  const etag = `"${found.size.toString(36)}-${Math.round(found.mtimeMs).toString(36)}"`;
  response.setHeader('ETag', etag);
  if (request.headers['if-none-match'] === etag) return refuse(response, 304);

  const range = rangeOf(request.headers.range, found.size);
  if (range === 'outside') {
    response.setHeader('Content-Range', `bytes */${found.size}`);
    return refuse(response, 416);
  }
  const { start, end } = range ?? { start: 0, end: found.size - 1 };
  if (range) response.setHeader('Content-Range', `bytes ${start}-${end}/${found.size}`);
  response.writeHead(range ? 206 : 200, { 'Content-Length': end - start + 1 });
  // An empty file has the end -1. That gives the right length of 0, but a read stream can't take
  // it.
  if (request.method === 'HEAD' || found.size === 0) {
    response.end();
    return;
  }
  // The client may close the connection at any time.
  await pipeline(createReadStream(file, { start, end }), response).catch(() => {});
}

/** `reason` is a sentence for whoever reads the answer. */
export function refuse(response: ServerResponse, status: number, reason?: string): void {
  if (reason) response.setHeader('Content-Type', 'text/plain; charset=utf-8');
  response.writeHead(status).end(reason && `${reason}\n`);
}

function rangeOf(header: string | undefined, size: number): { start: number; end: number } | 'outside' | undefined {
  // Other forms, such as several ranges, count as no range, and the whole file is sent. With a
  // size of 1000, "bytes=-200" becomes 800 to 999, "bytes=900-2000" becomes 900 to 999, and
  // "bytes=1000-" is outside, because its start lies after the end 999.
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (!from && !to) return undefined;
  const start = from ? Number(from) : Math.max(0, size - Number(to));
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1;
  return start <= end ? { start, end } : 'outside';
}
