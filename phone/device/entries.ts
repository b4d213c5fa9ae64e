import type { Entries, EntryPayloads } from '../ports/entries.ts';
import type { EntriesPageSide } from '../ports/pageSide.ts';
import { Audience, type Lossless } from './shared/audience.ts';

export type DeviceEntries = Entries & EntriesPageSide & Lossless;

/** What comes in from outside waits, in order, until the app listens to its event. */
export function createEntries(): DeviceEntries {
  let waiting: { event: keyof EntryPayloads; payload: never }[] = [];
  const deliver = () => {
    const heard = waiting.filter((entry) => events.hears(entry.event));
    waiting = waiting.filter((entry) => !events.hears(entry.event));
    for (const { event, payload } of heard) events.emit(event, payload);
  };
  const events = new Audience<EntryPayloads>(deliver);
  return {
    on: (event, listener) => events.on(event, listener),
    async raise(event, payload) {
      waiting.push({ event, payload: payload as never });
      deliver();
    },
    takeBack(event, payload) {
      waiting.unshift({ event: event as keyof EntryPayloads, payload: payload as never });
    },
  };
}
