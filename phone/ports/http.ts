import type { Bytes, Path } from './paths.ts';

export interface HttpRequest {
  method?: string;
  url: string;
  headers?: Record<string, string>;
  body?: string | Bytes;
  /** Neither this machine nor its home network is reached: a failure says "home network". */
  publicOnly?: boolean;
  /** Bytes of an answer that is read as a whole; a longer one fails. */
  largest?: number;
  signal?: AbortSignal;
}

interface Status {
  ok: boolean;
  status: number;
  statusText: string;
  /** Names in lower case. */
  headers: Record<string, string>;
}

export interface HttpResponse<Body = string> extends Status {
  body: Body;
}

export interface HttpStream extends Status {
  /** Text as it arrives, whole characters only. */
  chunks: AsyncIterable<string>;
  cancel(): void;
}

export interface DownloadOptions {
  signal?: AbortSignal;
  /** In bytes; a larger file fails. */
  largest?: number;
  /** Milliseconds between two calls of `onProgress`. */
  every?: number;
  /** Total 0 means unknown. */
  onBegin?(total: number): void;
  onProgress?(written: number, total: number): void;
}

/** Every status is a result; only a request that got no answer fails. */
export interface Http {
  request(request: HttpRequest & { as?: 'text' }): Promise<HttpResponse>;
  request(request: HttpRequest & { as: 'bytes' }): Promise<HttpResponse<Bytes>>;
  stream(request: HttpRequest): Promise<HttpStream>;
  upload(
    url: string,
    file: {
      field: string;
      path: Path;
      fileName: string;
      type: string;
      headers?: Record<string, string>;
      signal?: AbortSignal;
    },
  ): Promise<HttpResponse>;
  /** Straight into a file; a status outside 200 to 299 fails. */
  download(url: string, path: Path, options?: DownloadOptions): Promise<void>;
}
