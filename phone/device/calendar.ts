import { randomUUID } from 'node:crypto';
import type { Calendar, CalendarEvent } from '../ports/calendar.ts';
import { Emitter } from '../ports/events.ts';
import type { CalendarPageSide } from '../ports/pageSide.ts';
import { type Attendee, icalendarOf } from './calendar/icalendar.ts';
import type { DeviceContext } from './context.ts';
import { asciiName } from './shared/pickedFiles.ts';
import { savedState } from './shared/savedState.ts';

const CALENDAR = { id: 'veyra', allowsModifications: true, source: { type: 'com.google' } };

type SavedEvent = CalendarEvent & { attendees: Attendee[] };

/** The phone's one calendar. Its events reach the user's own as files. */
export async function createCalendar(context: DeviceContext): Promise<Calendar & CalendarPageSide> {
  const saved = await savedState<Record<string, SavedEvent>>(context, 'calendar', {});
  const events = new Emitter<{ open: { event: CalendarEvent; file: { name: string; text: string } } }>();
  const find = (id: string) => {
    const event = saved.value[id];
    if (!event) throw new Error('This event does not exist');
    return event;
  };
  return {
    on: (event, listener) => events.on(event, listener),
    listCalendars: async () => [CALENDAR],
    async createEvent(calendarId, event) {
      if (calendarId !== CALENDAR.id) throw new Error('This calendar does not exist');
      const id = randomUUID();
      // Also finds out at once whether other calendars can take it.
      icalendarOf(id, event, [], Date.now());
      saved.value[id] = { ...event, attendees: [] };
      await saved.save();
      return id;
    },
    async addAttendee(eventId, attendee) {
      find(eventId).attendees.push(attendee);
      await saved.save();
    },
    async open(eventId) {
      const { attendees, ...event } = find(eventId);
      const text = icalendarOf(eventId, event, attendees, Date.now());
      events.emit('open', { event, file: { name: `${asciiName(event.title)}.ics`, text } });
    },
  };
}
