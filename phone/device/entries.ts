import { randomUUID } from 'node:crypto';
import type { Entries, EntryPayloads, HeadlessData } from '../ports/entries.ts';
import type { EntriesPageSide } from '../ports/pageSide.ts';
import type { DeviceContext } from './context.ts';
import { BufferedEmitter, type RedeliversEvents } from './shared/BufferedEmitter.ts';
import { savedState } from './shared/savedState.ts';

export interface DeviceEntries extends Entries, EntriesPageSide, RedeliversEvents {
  /** Takes another program's request. It's on disk when this resolves, and stays there until the app has done it. */
  requestHeadless(data: HeadlessData): Promise<void>;
}

/** Queues requests from outside until the app listens to their event. */
export async function createEntries(context: DeviceContext): Promise<DeviceEntries> {
  const requests = await savedState<EntryPayloads['headless'][]>(context, 'requests', [], (saved) =>
    saved.every(({ id, data }) => id && data),
  );
  let waiting: { event: keyof EntryPayloads; payload: never }[] = [];
  const deliver = () => {
    const heard = waiting.filter((entry) => events.hasListeners(entry.event));
    waiting = waiting.filter((entry) => !events.hasListeners(entry.event));
    for (const { event, payload } of heard) events.emit(event, payload);
  };
  const events = new BufferedEmitter<EntryPayloads>((event) => {
    deliver();
    if (event === 'headless') for (const request of requests.value) events.emit(event, request);
  });
  const forget = (id: string) => {
    requests.value = requests.value.filter((request) => request.id !== id);
  };
  return {
    on: (event, listener) => events.on(event, listener),
    async raise(event, payload) {
      waiting.push({ event, payload: payload as never });
      deliver();
    },
    redeliver(event, payload) {
      if (event !== 'headless') waiting.unshift({ event: event as keyof EntryPayloads, payload: payload as never });
    },
    async requestHeadless(data) {
      const request = { id: randomUUID(), task: 'TextProcessingService', data } as const;
      await requests.change(() => {
        requests.value = [...requests.value, request];
        return () => forget(request.id);
      });
      events.emit('headless', request);
    },
    async finishHeadless(id) {
      forget(id);
      await requests.save();
    },
  };
}
