import type { ResultSet } from '../../../phone/ports/database.ts';
import { defineTable, flag } from './defineTable.ts';
import { insertInto, Repository, update } from './sql.ts';

export interface ReminderEvent {
  id: number;
  name: string;
  eventDateTime: Date | null;
  completed: boolean;
  context: string | null;
}

export const EVENTS = defineTable<ReminderEvent>({
  name: 'Events',
  title: 'events',
  columns: {
    id: 'Id INTEGER PRIMARY KEY AUTOINCREMENT',
    name: 'Name TEXT NOT NULL',
    eventDateTime: {
      sql: 'EventDateTime DATETIME',
      toRecord: (stored) => (stored ? new Date(`${String(stored).replace(' ', 'T')}Z`) : null),
      // A backup holds the time as ISO 8601.
      toTable: (time) => (typeof time === 'string' ? toEventTime(time) : null),
    },
    completed: flag('Completed INTEGER DEFAULT 0'),
    context: 'Context TEXT',
  },
});

export class EventTable extends Repository {
  /** The time is ISO 8601 in UTC. */
  insertEvent(
    name: string,
    eventDateTime: string | null,
    context: string | null,
    completed = false,
  ): Promise<ResultSet[]> {
    const time = eventDateTime && toEventTime(eventDateTime);
    return this.run(insertInto('Events', { Name: name, EventDateTime: time, Context: context, Completed: completed }));
  }

  getEvents(): Promise<ReminderEvent[]> {
    return this.find(EVENTS, 'ORDER BY EventDateTime');
  }

  /** Both ends included. */
  findEventsBetweenDates(from: Date, to: Date): Promise<ReminderEvent[]> {
    const [first, last] = [from, to].map((date) => toEventTime(date.toISOString())) as [string, string];
    return this.find(EVENTS, 'WHERE EventDateTime BETWEEN ? AND ? ORDER BY EventDateTime', first, last);
  }

  /** The time has the form of the table: "2024-05-01 13:45:00" in UTC. */
  updateEvent(id: number, name: string, eventDateTime: string | null, completed: number): Promise<ResultSet[]> {
    return this.run(update('Events', id, { Name: name, EventDateTime: eventDateTime, Completed: completed }));
  }

  deleteEventById(id: number): Promise<ResultSet[]> {
    return this.write('DELETE FROM Events WHERE Id = ?', id);
  }
}

/** "2024-05-01T13:45:00.000Z" becomes "2024-05-01 13:45:00", which can be sorted as text. */
export function toEventTime(iso: string): string {
  return iso.replace('T', ' ').slice(0, 19);
}
