/*
 * Checks how contacts are read from vCard text, and how calendar events are exported, repeated and
 * reminded of. Some tests call the functions for these directly, others go through the phone and
 * look at its scheduled notices or at what it opens. Time zones are switched through the
 * environment, which the whole process shares, so each such test puts the old value back even when
 * it fails.
 */
import { describe, expect, it, vi } from 'vitest';
import type { CalendarPageSide } from '../ports/pageSide.ts';
import { phone } from '../ports/phone.ts';
import { icalendarOf } from './calendar/icalendar.ts';
import { nextStart } from './calendar/nextStart.ts';
import { readContacts } from './contacts/vcard.ts';

it('reads contacts of every version', () => {
  // The first card breaks a quoted-printable value with `=` at the end of a line, the second folds
  // its name and has a group before EMAIL, and the third writes its number as a URI. The last card
  // is empty.
  const text = [
    'BEGIN:VCARD\r\nVERSION:2.1\r\nN;CHARSET=UTF-8;ENCODING=QUOTED-PRINTABLE:M=C3=BCller;J=\r\n=C3=B6rg\r\nTEL;CELL:0170 1\r\nEND:VCARD',
    'BEGIN:VCARD\nVERSION:3.0\nFN:Ana\\, the\n  Great\nN:Great;Ana;;;\nNICKNAME:Annie,A\nitem1.EMAIL;TYPE=INTERNET:ana@x.org\nTEL;TYPE=HOME:1\nTEL;TYPE="cell,pref":2\nEND:VCARD',
    'BEGIN:VCARD\nVERSION:4.0\nFN:Bo\nTEL;VALUE=uri;PREF=1:tel:+1-555\nEND:VCARD\nBEGIN:VCARD\nEND:VCARD',
  ].join('\n');
  const [jorg, ana, bo, ...others] = readContacts(text);
  // This card has no FN, so the name is made from the parts of N.
  expect(jorg).toMatchObject({ name: 'Jörg Müller', firstName: 'Jörg', lastName: 'Müller', emails: [] });
  // Of the fold in the name only the line break and one space go; the second space belongs to the
  // text. Of several nicknames the first counts.
  expect(ana).toEqual({
    name: 'Ana, the Great',
    fullName: 'Ana, the Great',
    nickname: 'Annie',
    firstName: 'Ana',
    lastName: 'Great',
    emails: [{ email: 'ana@x.org' }],
    phoneNumbers: [
      { number: '1', isPrimary: false },
      { number: '2', isPrimary: true },
    ],
  });
  expect(bo?.phoneNumbers).toEqual([{ number: '+1-555', isPrimary: true }]);
  expect(others).toEqual([]);
});

describe('calendar', () => {
  // Made of difficult values: characters that need escaping, notes of 120 bytes in 60 characters,
  // and an interval that is not a number.
  const event = {
    title: 'Tea; with\nAna',
    notes: 'ä'.repeat(60),
    start: Date.UTC(2027, 4, 1, 9),
    end: Date.UTC(2027, 4, 1, 10),
    allDay: false,
    recurrence: { frequency: 'weekly', interval: Number.NaN },
    alarms: [{ relativeOffset: -5 }],
  };

  it('hands an event over as a file for other calendars', async () => {
    const { calendar } = phone;
    const [own] = await calendar.listCalendars();
    const id = await calendar.createEvent(String(own?.id), event);
    await calendar.addAttendee(id, {
      email: 'a@b.c',
      name: 'A "B"',
      status: 'invited',
      type: 'none',
      role: 'attendee',
    });
    // Listens before the call, since the event could otherwise come too early.
    const opened = new Promise<{ file: { name: string; text: string } }>((resolve) => {
      (calendar as unknown as CalendarPageSide).on('open', resolve);
    });
    await calendar.open(id);
    const { file } = await opened;
    expect(file.name).toBe('Tea_with_Ana.ics');
    // The limit counts bytes, not characters, and an `ä` has two.
    for (const line of file.text.split('\r\n')) expect(Buffer.byteLength(line)).toBeLessThanOrEqual(75);
    // Joins the folded lines again, so that the values can be compared whole.
    const text = file.text.replaceAll('\r\n ', '');
    expect(text).toContain('DTSTART:20270501T090000Z\r\nDTEND:20270501T100000Z\r\nSUMMARY:Tea\\; with\\nAna\r\n');
    // The interval that is not a number has become 1.
    expect(text).toContain(`DESCRIPTION:${event.notes}\r\nRRULE:FREQ=WEEKLY;INTERVAL=1\r\n`);
    // A quoted parameter can't contain quotes, so those in the name are left out.
    expect(text).toContain('ATTENDEE;CN="A B":mailto:a@b.c\r\n');
    expect(text).toContain('TRIGGER:-PT5M');
  });

  it('keeps the time of what repeats when the clocks change, and reminds of it', async () => {
    const { TZ } = process.env;
    process.env.TZ = 'Europe/Berlin';
    const start = new Date(2027, 2, 25, 9).getTime();
    // Only `Date` is replaced, so real timers still run. The time is an hour before the start, so
    // the reminder five minutes before it is still to come.
    vi.useFakeTimers({ now: start - 3_600_000, toFake: ['Date'] });
    try {
      const { calendar, notices } = phone;
      const weekly = { ...event, title: 'Choir', start, end: start + 3_600_000 };
      const text = icalendarOf('id', weekly, [], Date.now()).replaceAll('\r\n ', '');
      expect(text).toContain(
        'DTSTART;TZID=Europe/Berlin:20270325T090000\r\nDTEND;TZID=Europe/Berlin:20270325T100000\r\n',
      );
      // The clocks change three days after the first start, so the file must name this change and
      // those of later years.
      expect(text).toMatch(/BEGIN:DAYLIGHT\r\nDTSTART:20270328T020000\r\nRDATE:20280326T020000,/);
      expect(text).toMatch(
        /BEGIN:STANDARD\r\nDTSTART:20271031T030000\r\n.*\r\nTZOFFSETFROM:\+0200\r\nTZOFFSETTO:\+0100/,
      );

      await calendar.createEvent('veyra', weekly);
      const reminder = async () => (await notices.scheduled()).find(({ notice }) => notice.title === 'Choir');
      expect(await reminder()).toMatchObject({ at: start - 5 * 60_000, notice: { time: start, category: 'event' } });
      // Seven days later by the calendar, but only 167 hours, because an hour is lost on March 28.
      // Adding a fixed week would give 10:00.
      expect(new Date(nextStart(weekly, start) ?? 0).toString()).toContain('Thu Apr 01 2027 09:00');
      const monthly = {
        ...weekly,
        start: new Date(2027, 0, 31, 9).getTime(),
        recurrence: { frequency: 'monthly', interval: 1 },
      };
      // February has no 31st, so it is passed over and not replaced by its last day.
      expect(new Date(nextStart(monthly, monthly.start) ?? 0).toString()).toContain('Wed Mar 31 2027 09:00');
      expect(nextStart({ ...weekly, recurrence: undefined }, start)).toBeUndefined();
    } finally {
      vi.useRealTimers();
      // Assigning `undefined` would store it as the text "undefined".
      if (TZ === undefined) delete process.env.TZ;
      else process.env.TZ = TZ;
    }
  });

  it.each(['+09:00', '-08:00', 'Z'])('keeps a whole day whose midnight is at %s', (zone) => {
    // The same date begins at different moments: at +09:00, May 5 starts at 15:00 UTC on May 4,
    // and at -08:00 at 08:00 UTC on May 5.
    const at = (time: string) => Date.parse(`2027-05-${time}${zone}`);
    const recurrence = { frequency: 'yearly', interval: 1, end: at('07T23:59:59') };
    const days = { ...event, start: at('05T00:00'), end: at('06T00:00'), allDay: true, recurrence };
    const text = icalendarOf('id', days, [], Date.now());
    // The event still covers May 6, where its end lies. DTEND names the first day after it, so it
    // is May 7.
    expect(text).toContain('DTSTART;VALUE=DATE:20270505\r\nDTEND;VALUE=DATE:20270507\r\n');
    expect(text).toContain('UNTIL=20270507\r\n');
    // Time 0 is before the event, so the first start itself is the next one.
    expect(nextStart(days, 0)).toBe(days.start);
  });

  it('keeps the date of whole days when the time zone changes', async () => {
    const { TZ } = process.env;
    const { calendar, notices } = phone;
    const opened = vi.fn();
    const forget = (calendar as unknown as CalendarPageSide).on('open', opened);
    try {
      process.env.TZ = 'America/Los_Angeles';
      // Counts in the zone that is set when it is called. The same `at(5)` is therefore another
      // moment after the change to Tokyo, 16 hours earlier than in Los Angeles.
      const at = (day: number, hour = 0) => new Date(2035, 4, day, hour).getTime();
      const recurrence = { frequency: 'daily', interval: 1, end: at(7, 23) };
      const days = { ...event, title: 'Fair', start: at(5), end: at(5, 1), allDay: true, recurrence };
      const id = await calendar.createEvent('veyra', days);
      process.env.TZ = 'Asia/Tokyo';
      await calendar.open(id);
      // Both the start and the end of the repetition must have moved to the new zone.
      expect(opened.mock.lastCall?.[0].event).toMatchObject({ start: at(5), recurrence: { end: at(7, 23) } });
      // Sets all reminders anew.
      await calendar.createEvent('veyra', event);
      const reminder = (await notices.scheduled()).find(({ notice }) => notice.eventId === id);
      expect(reminder?.at).toBe(at(5) - 5 * 60_000);
    } finally {
      // Otherwise the listener would also hear what later tests open.
      forget();
      if (TZ === undefined) delete process.env.TZ;
      else process.env.TZ = TZ;
    }
  });

  it('deletes an event with its reminders, and does not remind of it again', async () => {
    const { calendar, notices } = phone;
    // A day ahead, so that its reminder is not already past.
    const id = await calendar.createEvent('veyra', { ...event, title: 'Gone', start: Date.now() + 86_400_000 });
    const reminders = async () => (await notices.scheduled()).filter(({ notice }) => notice.eventId === id);
    expect(await reminders()).toHaveLength(event.alarms.length);
    await calendar.deleteEvent(id);
    // Reminders of all events are set with each new one.
    await calendar.createEvent('veyra', event);
    // An event that was still stored would have got its reminder back by now.
    expect(await reminders()).toEqual([]);
    await expect(calendar.open(id)).rejects.toThrow('does not exist');
  });

  it('refuses what is not there', async () => {
    await expect(phone.calendar.open('none')).rejects.toThrow('does not exist');
    await expect(phone.calendar.createEvent('other', event)).rejects.toThrow('does not exist');
  });
});
