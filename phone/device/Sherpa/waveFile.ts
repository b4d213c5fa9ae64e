/*
 * Reads a WAV file as a stream of sample pieces. The chunks are walked first to check the format
 * and locate the sound, so a wrong file fails before streaming starts. The reader then opens the
 * file anew when its first piece is requested.
 */
import { type FileHandle, open } from 'node:fs/promises';

/**
 * One second of sound: 16000 samples of 2 bytes.
 */
const PIECE_BYTES = 32_000;
/** Audio format codes: plain samples, and the extensible format, which names the actual format later. */
const PCM = 1;
const EXTENSIBLE = 0xfffe;

/** Position of the samples in the file. */
interface Place {
  start: number;
  end: number;
}

interface WaveFormat {
  format: number;
  channels: number;
  rate: number;
  bits: number;
}

/** Opens a WAV file with one channel, 16 kHz and 16 bits. Throws for other formats. The signal ends the stream. */
export async function openWaveFile(path: string, signal: AbortSignal): Promise<AsyncGenerator<Int16Array>> {
  const file = await open(path);
  // Closed here because a generator that is never started would never reach its own cleanup.
  const place = await findSound(file).finally(() => file.close());
  return readSound(path, place, signal);
}

async function* readSound(path: string, { start, end }: Place, signal: AbortSignal): AsyncGenerator<Int16Array> {
  const file = await open(path);
  try {
    for (let at = start; at < end && !signal.aborted; at += PIECE_BYTES) {
      // A new buffer for each piece, since the consumer may keep earlier ones.
      const bytes = new Uint8Array(Math.min(PIECE_BYTES, end - at));
      const { bytesRead } = await file.read(bytes, 0, bytes.length, at);
      // Uses the bytes really read. Halving drops an odd last byte, which is no whole sample.
      yield new Int16Array(bytes.buffer, 0, bytesRead >> 1);
    }
  } finally {
    await file.close();
  }
}

async function findSound(file: FileHandle): Promise<Place> {
  const { size } = await file.stat();
  const head = await readAt(file, 0, 12);
  // A file that is too short gives shorter strings and fails here too.
  if (head.toString('latin1', 0, 4) !== 'RIFF' || head.toString('latin1', 8, 12) !== 'WAVE') {
    throw new Error('This is not a WAV file.');
  }
  let format: WaveFormat | undefined;
  // The condition guarantees a full chunk header of 8 bytes.
  for (let at = 12; at + 8 <= size; ) {
    const chunk = await readAt(file, at, 8);
    const length = chunk.readUInt32LE(4);
    const name = chunk.toString('latin1', 0, 4);
    const start = at + 8;
    if (name === 'fmt ') format = readFormat(await readAt(file, start, Math.min(length, 40)));
    if (name === 'data') {
      checkFormat(format);
      // The length is 0 if the file was written while recording.
      return { start, end: length ? Math.min(size, start + length) : size };
    }
    // Chunks are padded to even lengths: one of 27 bytes at position 36 is followed by the next at
    // 36 + 8 + 27 + 1 = 72.
    at = start + length + (length % 2);
  }
  throw new Error('This WAV file holds no sound.');
}

async function readAt(file: FileHandle, position: number, length: number): Promise<Buffer> {
  const { bytesRead, buffer } = await file.read(Buffer.alloc(length), 0, length, position);
  return buffer.subarray(0, bytesRead);
}

/**
 * The basic fields take 16 bytes. In the extensible format, the actual code is at byte 24, so at
 * least 26 bytes are needed to read it.
 */
function readFormat(bytes: Buffer): WaveFormat | undefined {
  if (bytes.length < 16) return undefined;
  const format = bytes.readUInt16LE(0);
  return {
    format: format === EXTENSIBLE && bytes.length >= 26 ? bytes.readUInt16LE(24) : format,
    channels: bytes.readUInt16LE(2),
    rate: bytes.readUInt32LE(4),
    bits: bytes.readUInt16LE(14),
  };
}

/**
 * The format is undefined if the sound comes before its description or if that is too short.
 */
function checkFormat(format: WaveFormat | undefined): void {
  if (!format) throw new Error('This WAV file does not say how it holds its sound.');
  const { channels, rate, bits } = format;
  if (format.format === PCM && channels === 1 && rate === 16000 && bits === 16) return;
  const kind = format.format === PCM ? `${bits} bit` : 'compressed sound';
  throw new Error(
    `This file has ${channels} channel${channels === 1 ? '' : 's'}, ${rate / 1000} kHz and ${kind}. It must be a WAV file with 1 channel, 16 kHz and 16 bit.`,
  );
}
