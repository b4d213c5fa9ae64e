import { startProgram } from '../shared/program.ts';
import type { PictureRequest } from './protocol.ts';

export type PictureAnswer = { text: string } | { error: string };

/** Describes a picture in words. Uses a new process each time, because the library can't be used twice or stopped. */
export function describePicture(
  request: PictureRequest,
  onProcess: (id: number, runs: boolean) => void,
  signal?: AbortSignal,
): Promise<string> {
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted();
    // The library prints prompts.
    const child = startProgram('picture.child', { stdio: ['ignore', 'ignore', 'ignore', 'ipc'] });
    const stop = () => child.kill('SIGKILL');
    signal?.addEventListener('abort', stop);
    if (child.pid) onProcess(child.pid, true);
    child.once('message', (answer: PictureAnswer) => {
      if ('text' in answer) resolve(answer.text);
      else reject(new Error(answer.error));
      stop();
    });
    child.once('error', reject);
    child.once('exit', () => {
      signal?.removeEventListener('abort', stop);
      if (child.pid) onProcess(child.pid, false);
      reject(new Error('The picture could not be described: the model that sees it stopped.'));
    });
    child.send(request);
  });
}
