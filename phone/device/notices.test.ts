/*
 * Drives the notices of a test device through schedules, restarts, failed saves and presses. Each
 * device keeps its state in a temporary folder, and a restart is a second device on the folder of
 * the first, after that one was closed. Tests about time replace the clock before they start a
 * device, so that its timers run on the fake one and whole days pass in an instant.
 */
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, describe, expect, it, vi } from 'vitest';
import { startDevice } from '../../tests/support/testDevice.ts';
import type { Calendar } from '../ports/calendar.ts';
import type { createNotices } from './notices.ts';

const DAY = 86_400_000;
/**
 * Has no importance and names a channel that isn't created here, so its importance counts as 3 and
 * it isn't silent.
 */
const notice = { title: 'Hello', channelId: 'veyra-chats' };

/**
 * A set, because a restart adds the same folder again and `rm` without `force` fails on a folder
 * that is already gone.
 */
const folders = new Set<string>();
afterAll(async () => {
  for (const folder of folders) await rm(folder, { recursive: true });
});

/** Notices on a device of their own, on which a restart is possible. */
async function startNotices(folder?: string) {
  const dataFolder = folder ?? (await mkdtemp(join(tmpdir(), 'veyra-')));
  folders.add(dataFolder);
  const device = await startDevice(dataFolder);
  return { notices: device.ports.notices as Awaited<ReturnType<typeof createNotices>>, device, dataFolder };
}

function useClock(now: string) {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], now: new Date(now) });
}

describe('notices', () => {
  afterEach(() => {
    vi.useRealTimers();
    delete process.env.TZ;
  });

  it('come due however far away they are, and only once', async () => {
    useClock('2027-01-01T12:00:00');
    const { notices } = await startNotices();
    const seen: string[] = [];
    notices.on('show', (shown) => seen.push(shown.notice.id));
    // 30 days are 2,592,000,000 ms, more than the 2,147,483,647 that `setTimeout` can wait, so a
    // single timer wouldn't do.
    await notices.schedule({ ...notice, id: 'far' }, { at: Date.now() + 30 * DAY });
    vi.advanceTimersByTime(30 * DAY - 1000);
    expect(seen).toEqual([]);
    // Passes the due time by almost a day, in which a second showing would be noticed.
    vi.advanceTimersByTime(DAY);
    expect(seen).toEqual(['far']);
    expect(await notices.scheduled()).toEqual([]);
  });

  it('come back to their time of day after a clock that was wrong for a while', async () => {
    useClock('2028-03-05T12:00:00');
    const { notices } = await startNotices();
    await notices.schedule({ ...notice, id: 'daily' }, { at: Date.now() + DAY / 2, repeat: 'daily' });
    // Sets the clock back by a year while the notice is due at the following midnight. The pending
    // timer keeps its remaining wait of at most a minute, so the hour below is enough for a check.
    vi.setSystemTime(new Date('2027-03-05T12:00:00'));
    vi.advanceTimersByTime(DAY / 24);
    expect(await notices.scheduled()).toMatchObject([{ at: new Date('2027-03-06T00:00:00').getTime() }]);
  });

  it('repeat at the same time of day over a clock change', async () => {
    // Must come before `useClock`, which reads its text in this zone.
    process.env.TZ = 'Europe/Berlin';
    useClock('2027-03-26T12:00:00');
    const { notices } = await startNotices();
    const shown: string[] = [];
    notices.on('show', () => shown.push(new Date().toTimeString().slice(0, 5)));
    await notices.schedule(
      { ...notice, id: 'daily' },
      { at: new Date('2027-03-27T08:00:00').getTime(), repeat: 'daily' },
    );
    // The second showing comes 23 hours after the first, because the night between them loses an
    // hour.
    vi.advanceTimersByTime(4 * DAY);
    expect(shown).toEqual(['08:00', '08:00', '08:00', '08:00']);
    // Takes away what is on show and leaves the schedule, which `cancel` ends below.
    await notices.remove('daily');
    expect(await notices.scheduled()).toMatchObject([{ repeat: 'daily', at: new Date('2027-03-31T08:00').getTime() }]);
    await notices.cancel('daily');
    expect(await notices.scheduled()).toEqual([]);
  });

  it('that came due while the device was off show in each new page until they were seen', async () => {
    useClock('2027-01-01T12:00:00');
    const first = await startNotices();
    await first.notices.schedule({ ...notice, id: 'once' }, { at: Date.now() + DAY });
    await first.notices.schedule({ ...notice, id: 'daily' }, { at: Date.now() + DAY, repeat: 'daily' });
    await first.device.close();
    // Five daily times have passed by now, yet the notice shows once and moves on to the next
    // noon.
    vi.setSystemTime(Date.now() + 5 * DAY + 1);
    const { notices } = await startNotices(first.dataFolder);
    const shown: unknown[] = [];
    notices.on('show', ({ notice: { id }, silent }) => shown.push([id, silent]));
    await vi.waitFor(() => expect(shown).toHaveLength(2));
    expect(shown).toEqual([
      ['once', false],
      ['daily', false],
    ]);
    expect((await notices.scheduled()).map(({ at }) => at)).toEqual([new Date('2027-01-07T12:00:00').getTime()]);

    await notices.seen('once');
    const next: string[] = [];
    // A new listener stands for a new page. It is told again of what wasn't seen, so `once` is
    // missing.
    notices.on('show', ({ notice: { id } }) => next.push(id));
    await vi.waitFor(() => expect(next).toEqual(['daily']));
  });

  it('are as before when a change could not be stored', async () => {
    useClock('2027-01-01T12:00:00');
    const { notices, device, dataFolder } = await startNotices();
    const shown: string[] = [];
    notices.on('show', ({ notice: { id } }) => shown.push(id));
    const at = Date.now() + DAY;
    await notices.schedule({ ...notice, id: 'alarm' }, { at });
    // Instead of a full disk: nothing can be written where a folder lies.
    const blocked = join(dataFolder, 'state', 'notices.json.new');
    await mkdir(blocked);
    // Would bring the alarm forward by half a day. If that stayed in memory, it would show before
    // the check one millisecond ahead of `at`.
    await expect(notices.schedule({ ...notice, id: 'alarm' }, { at: at - DAY / 2 })).rejects.toThrow();
    await expect(notices.schedule({ ...notice, id: 'other' }, { at: at - DAY / 2 })).rejects.toThrow();
    await expect(notices.cancel('alarm')).rejects.toThrow();
    const event = { title: 'Tea', notes: '', start: at, end: at, allDay: false, alarms: [{ relativeOffset: 0 }] };
    const calendar = device.ports.calendar as Calendar;
    const id = await calendar.createEvent('veyra', event);
    await mkdir(join(dataFolder, 'state', 'calendar.json.new'));
    await expect(calendar.deleteEvent(id)).rejects.toThrow();
    await calendar.open(id);
    expect(await notices.scheduled()).toMatchObject([{ notice: { id: 'alarm' }, at }]);
    vi.advanceTimersByTime(DAY - 1);
    expect(shown).toEqual([]);
    await rm(blocked, { recursive: true });
    vi.advanceTimersByTime(1);
    expect(shown).toEqual(['alarm']);
  });

  it('hand each press to the app once', async () => {
    const { notices, device, dataFolder } = await startNotices();
    const id = await notices.show(notice);
    await notices.pressed(id);
    // The first press took the notice off the list of those on show, so this one finds nothing.
    await notices.pressed(id);
    await device.close();
    const restarted = (await startNotices(dataFolder)).notices;
    expect(await restarted.launching()).toEqual({ ...notice, id });
    expect(await restarted.launching()).toBeNull();

    const pressed: string[] = [];
    restarted.on('press', (event) => pressed.push(event.notice.id));
    await restarted.pressed(await restarted.show({ ...notice, id: 'second' }));
    expect(pressed).toEqual(['second']);
    // A listener got this press, so nothing is left for `launching`.
    expect(await restarted.launching()).toBeNull();
    expect(restarted.shown()).toEqual([]);
  });
});
