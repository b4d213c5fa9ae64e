import type { Entries, EntryPayloads } from '../ports/entries.ts';
import type { EntriesPageSide } from '../ports/pageSide.ts';
import { BufferedEmitter, type RedeliversEvents } from './shared/BufferedEmitter.ts';

export type DeviceEntries = Entries & EntriesPageSide & RedeliversEvents;

/** Queues requests from outside until the app listens to their event. */
export function createEntries(): DeviceEntries {
  let waiting: { event: keyof EntryPayloads; payload: never }[] = [];
  const deliver = () => {
    const heard = waiting.filter((entry) => events.hasListeners(entry.event));
    waiting = waiting.filter((entry) => !events.hasListeners(entry.event));
    for (const { event, payload } of heard) events.emit(event, payload);
  };
  const events = new BufferedEmitter<EntryPayloads>(deliver);
  return {
    on: (event, listener) => events.on(event, listener),
    async raise(event, payload) {
      waiting.push({ event, payload: payload as never });
      deliver();
    },
    redeliver(event, payload) {
      waiting.unshift({ event: event as keyof EntryPayloads, payload: payload as never });
    },
  };
}
