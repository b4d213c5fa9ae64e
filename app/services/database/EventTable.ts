import type { ResultSet, Row } from '../../../phone/ports/database.ts';
import { insertInto, Repository, update } from './sql.ts';

export interface ReminderEvent {
  id: number;
  name: string;
  eventDateTime: Date | null;
  completed: boolean;
  context: string | null;
}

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

  async getEvents(): Promise<ReminderEvent[]> {
    return (await this.rows('SELECT * FROM Events ORDER BY EventDateTime')).map(toEvent);
  }

  /** Both ends included. */
  async findEventsBetweenDates(from: Date, to: Date): Promise<ReminderEvent[]> {
    const rows = await this.rows(
      'SELECT * FROM Events WHERE EventDateTime BETWEEN ? AND ? ORDER BY EventDateTime',
      toEventTime(from.toISOString()),
      toEventTime(to.toISOString()),
    );
    return rows.map(toEvent);
  }

  /** Takes the time as the table holds it: "2024-05-01 13:45:00" in UTC. */
  updateEvent(id: number, name: string, eventDateTime: string | null, completed: number): Promise<ResultSet[]> {
    return this.run(update('Events', id, { Name: name, EventDateTime: eventDateTime, Completed: completed }));
  }

  deleteEventById(id: number): Promise<ResultSet[]> {
    return this.write('DELETE FROM Events WHERE Id = ?', id);
  }
}

/** "2024-05-01T13:45:00.000Z" becomes "2024-05-01 13:45:00", whose order as text is that of time. */
export function toEventTime(iso: string): string {
  return iso.replace('T', ' ').slice(0, 19);
}

function toEvent(row: Row): ReminderEvent {
  return {
    id: row.Id,
    name: row.Name,
    eventDateTime: row.EventDateTime ? new Date(`${row.EventDateTime.replace(' ', 'T')}Z`) : null,
    completed: row.Completed === 1,
    context: row.Context ?? null,
  };
}
