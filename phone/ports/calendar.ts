export interface CalendarEvent {
  title: string;
  notes: string;
  start: number;
  end: number;
  /** From `start`, the user's midnight, to the day of `end`. */
  allDay: boolean;
  recurrence?: { frequency: string; interval: number; end?: number };
  /** In minutes. Negative values are before the start. */
  alarms: { relativeOffset: number }[];
}

export interface Calendar {
  listCalendars(): Promise<{ id: string; allowsModifications: boolean; source: { type: string } }[]>;
  createEvent(calendarId: string, event: CalendarEvent): Promise<string>;
  addAttendee(
    eventId: string,
    attendee: { email: string; name: string; status: string; type: string; role: string },
  ): Promise<void>;
  /** Shows it. The user can delete it there. */
  open(eventId: string): Promise<void>;
  /** With its reminders. */
  deleteEvent(eventId: string): Promise<void>;
}
