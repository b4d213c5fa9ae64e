import { finished, type Readable } from 'node:stream';

const MOST_WAITING = 1 << 20;

/**
 * Reads a stream to its last byte, from now on. Node's own iterator drops what hasn't been read yet when a connection
 * breaks: the end of a reply, or a piece of a download.
 */
export function everyByte(stream: Readable): AsyncGenerator<Buffer> {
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
