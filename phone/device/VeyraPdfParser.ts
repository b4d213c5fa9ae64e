import type { VeyraPdfParser } from '../ports/VeyraPdfParser.ts';
import type { DeviceContext } from './context.ts';
import { fileError } from './shared/AppPaths.ts';
import { WorkerProcess } from './shared/WorkerProcess.ts';
import type { PdfProcess } from './VeyraPdfParser/pdf.child.ts';

/** A word that is divided at the end of a line. */
const DIVIDED = /(?<=\p{Ll})[-\u00ad]\n(?=\p{Ll})/gu;

/** In characters. */
const LONGEST_TEXT = 50_000_000;
const TOO_LARGE = 'This PDF holds more than can be read.';

/** Each file is read in a separate process, so that a crash affects nothing else. */
export function createVeyraPdfParser({ appPaths, page, onClose }: DeviceContext): VeyraPdfParser {
  const readers = new Set<WorkerProcess<PdfProcess>>();
  const endAll = async () => {
    const ended = [...readers];
    readers.clear();
    await Promise.all(ended.map((reader) => reader.end()));
  };
  page.on('detached', endAll);
  onClose(endAll);
  return {
    async extractText(source, onProgress) {
      const file = await appPaths.realSource(source);
      const reader = new WorkerProcess<PdfProcess>('pdf.child', new Set());
      readers.add(reader);
      try {
        const pages: string[] = [];
        let length = 0;
        const count = await reader.call('open', file).catch((error) => {
          throw fileError(error, source);
        });
        for (let number = 1; number <= count; number++) {
          const text = await reader.call('readPage', number);
          pages.push(text);
          length += text.length;
          // A small file can repeat the same page any number of times.
          if (length > LONGEST_TEXT) throw new Error(TOO_LARGE);
          onProgress?.(number / count);
        }
        return pages.join('\n').replace(DIVIDED, '');
      } catch (error) {
        // It ends itself before it has taken all memory.
        throw reader.isRunning || !readers.has(reader) ? error : new Error(TOO_LARGE);
      } finally {
        readers.delete(reader);
        await reader.end();
      }
    },
  };
}
