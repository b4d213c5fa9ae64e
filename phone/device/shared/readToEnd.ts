import { finished, type Readable } from 'node:stream';

const MOST_WAITING = 1 << 20;

/** Reads all data of a stream. Node's own iterator drops buffered data when the connection is lost. */
export function readToEnd(stream: Readable): AsyncGenerator<Buffer> {
  let waiting: Buffer[] = [];
  let size = 0;
  let end: { failure?: Error | null } | undefined;
  let wake = () => {};

  stream.on('data', (bytes: Buffer) => {
    waiting.push(bytes);
    size += bytes.length;
    if (size >= MOST_WAITING) stream.pause();
    wake();
  });
  finished(stream, { writable: false }, (failure) => {
    end = { failure };
    wake();
  });

  async function* read() {
    try {
      for (;;) {
        if (size) {
          const bytes = waiting.length === 1 ? (waiting[0] as Buffer) : Buffer.concat(waiting);
          waiting = [];
          size = 0;
          stream.resume();
          yield bytes;
        } else if (end) {
          if (end.failure) throw end.failure;
          return;
        } else {
          await new Promise<void>((resolve) => {
            wake = resolve;
          });
        }
      }
    } finally {
      stream.destroy();
    }
  }
  return read();
}
