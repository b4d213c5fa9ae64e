/*
 * Passes each call on to one worker thread, which holds the vectors, so that comparing them
 * doesn't block this one. Here a folder and a store's name only become the real path of a file, by
 * which the worker tells stores apart. Added entries live in the thread until `saveToDisk`, so
 * ending it drops those not saved.
 */
import type { Path } from '../ports/paths.ts';
import type { Vvdb } from '../ports/Vvdb.ts';
import type { DeviceContext } from './context.ts';
import { checkFileName } from './shared/AppPaths.ts';
import { WorkerThread } from './shared/WorkerThread.ts';
import type { VvdbThread } from './Vvdb/vvdb.worker.ts';

export function createVvdb({ appPaths, page, onClose }: DeviceContext): Vvdb {
  const thread = new WorkerThread<VvdbThread>('vvdb.worker');
  const end = () => thread.end();
  // Frees the memory, because only pages need the vectors. 10,000 of them take 43 MB.
  page.on('detached', () => void end());
  onClose(end);
  const fileOf = (folder: Path, store: string) => appPaths.real(`${folder}/${checkFileName(store)}.vvdb`);
  return {
    async saveEmbeddings(folder, store, vector, metadata) {
      await thread.call('add', await fileOf(folder, store), vector, metadata);
    },
    async saveToDisk(folder, store) {
      // The worker writes here first when it can't append, then renames this file to the real one.
      await thread.call('save', await fileOf(folder, store), appPaths.temporary());
    },
    async exists(folder, store, metadata) {
      return thread.call('has', await fileOf(folder, store), metadata);
    },
    async queryTopNSimilar(folder, store, vector, n, among) {
      return thread.call('closest', await fileOf(folder, store), vector, n, among);
    },
    async deleteEmbeddingsByMetadata(folder, store, metadata) {
      await thread.call('remove', await fileOf(folder, store), metadata);
    },
  };
}
