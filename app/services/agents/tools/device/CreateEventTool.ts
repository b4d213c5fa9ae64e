import type { CalendarEvent } from '../../../../../phone/ports/calendar.ts';
import { phone } from '../../../../../phone/ports/phone.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { readWhole } from '../../../utils/numbers.ts';
import { askForDate } from '../../../utils/tagger/askTagger.ts';
import { findRecentDate } from '../findRecentDate.ts';
import { recentChatText } from '../recentChatText.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { textOf } from '../textOf.ts';
import { emailOf, namedContacts } from './namedContacts.ts';
import { unquoted } from './unquoted.ts';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const REMINDER_MINUTES = 5;

const NEEDED = "'event_name' and 'event_details' parameters";

export class CreateEventTool extends Tool {
  protected readonly errorPrefix = 'CreateEventTool';
  protected override readonly hasLastingEffect = true;

  protected async run(step: ToolStep): Promise<ToolResult> {
    const { parameters, context, progress } = step;
    const title = unquoted(this.requireText(parameters.event_name, NEEDED));
    const notes = this.requireText(parameters.event_details, NEEDED).trim();
    progress('Creating new event...');
    const found = step.trigger.dateTime ?? (await findRecentDate(context)) ?? (await findDate([title, notes]));
    const start = found?.getTime() ?? Date.now() + HOUR;
    const event: CalendarEvent = {
      title,
      notes,
      start,
      end: start + HOUR,
      allDay: !found,
      recurrence: await recurrenceOf(parameters),
      alarms: [{ relativeOffset: -(await reminderMinutes(textOf(parameters.reminder_time))) }],
    };
    if (!(await phone.permissions.request('calendar'))) throw new Error('Calendar permission not granted');
    const calendars = await phone.calendar.listCalendars();
    const calendar = calendars.find((one) => one.allowsModifications && one.source.type === 'com.google');
    if (!calendar) throw new Error('Google Calendar is not found in your system.');
    context.abortSignal?.throwIfAborted();
    const id = await phone.calendar.createEvent(calendar.id, event);
    // The event is created even if nobody can be invited.
    await invite(id, step).catch((error) => console.warn('Nobody was invited:', error));
    const card = { title, snippet: notes, link: `veyra://calendar/${id}`, icon: this.icon };
    progress(`Created event in your calendar: ${title}`, [card]);
    return { output: '' };
  }
}

async function findDate(texts: string[]): Promise<Date | null> {
  for (const text of texts) {
    const date = text && (await askForDate('findComingDate', text));
    if (date) return date;
  }
  return null;
}

/** "10 minutes before" is parsed as a time 10 minutes ago. */
async function reminderMinutes(text: string): Promise<number> {
  const time = text ? await askForDate('findDate', text) : null;
  const minutes = time ? Math.round((Date.now() - time.getTime()) / MINUTE) : -1;
  return minutes < 0 ? REMINDER_MINUTES : minutes;
}

async function recurrenceOf(parameters: Record<string, unknown>): Promise<CalendarEvent['recurrence']> {
  const isRecurring = textOf(parameters.is_recurring).trim().toLowerCase();
  if (['', '0', 'false', 'no', 'none'].includes(isRecurring)) return undefined;
  const type = textOf(parameters.recurring_type).trim().toLowerCase();
  return {
    frequency: type === 'weekly' || type === 'monthly' ? type : 'daily',
    interval: Math.max(1, readWhole(textOf(parameters.recurring_interval)) || 1),
    end: (await findDate([textOf(parameters.recurring_end_date)]))?.getTime(),
  };
}

async function invite(eventId: string, { context, progress }: ToolStep): Promise<void> {
  if (!recentChatText(context)) return;
  for (const contact of await namedContacts(context)) {
    const email = emailOf(contact);
    if (!email) continue;
    const name = contact.name || contact.nickname || contact.firstName || contact.lastName || 'Unknown';
    progress(`Inviting ${name}...`);
    await phone.calendar.addAttendee(eventId, { email, name, status: 'invited', type: 'none', role: 'attendee' });
  }
}
