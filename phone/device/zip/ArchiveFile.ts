import type { FileHandle } from 'node:fs/promises';
import { RandomAccessReader } from 'yauzl';

/** Reads are buffered in blocks of this size, for the file list and small files. */
const BLOCK = 1 << 17;

export class ArchiveFile extends RandomAccessReader {
  private block = Buffer.alloc(0);
  private start = 0;

  constructor(private readonly file: FileHandle) {
    super();
  }

  override read(
    buffer: Buffer,
    offset: number,
    length: number,
    position: number,
    callback: (error: Error | null, bytesRead?: number) => void,
  ): void {
    this.bytes(position, length).then((found) => callback(null, found.copy(buffer, offset)), callback);
  }

  /** Returns fewer bytes at the end of the file. */
  async bytes(position: number, length: number): Promise<Buffer> {
    const at = position - this.start;
    if (at >= 0 && at + length <= this.block.length) return this.block.subarray(at, at + length);
    const { buffer, bytesRead } = await this.file.read(Buffer.allocUnsafe(Math.max(length, BLOCK)), { position });
    const block = buffer.subarray(0, bytesRead);
    this.block = block;
    this.start = position;
    return block.subarray(0, length);
  }
}
