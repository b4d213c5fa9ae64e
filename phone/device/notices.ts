/*
 * Holds schedules, notices on show and an unanswered press in one saved state and tells listeners
 * of changes. A single timer leads from `watch` to `fireDue`, which passes each due schedule to
 * `fire` and on to `show`; whatever changes the schedules has to call `watch` afterwards. Pages
 * answer through `seen`, `pressed` and `dismissed`. Memory changes before the disk: a failed save
 * is logged, except for scheduling and cancelling, where the schedule is put back and the caller
 * gets the error.
 */
import { randomUUID } from 'node:crypto';
import type { Notice, Notices, ShownNotice } from '../ports/notices.ts';
import type { NoticesPageSide } from '../ports/pageSide.ts';
import type { DeviceContext } from './context.ts';
import { DAY_MS, type LocalTime, localTime, momentOf, nextDaily, readZone } from './notices/localTime.ts';
import { BufferedEmitter, type RedeliversEvents } from './shared/BufferedEmitter.ts';
import { savedState } from './shared/savedState.ts';

/** Schedules are checked this often, because the machine may sleep or its clock may change. */
const LONGEST_WAIT_MS = 60_000;
const LOW_IMPORTANCE = 2;
/** Older notices are dropped. */
const MOST_ON_SHOW = 50;

/**
 * The type of `due` decides the kind: a string repeats daily, a number fires once.
 */
interface Schedule {
  notice: ShownNotice;
  /** A timestamp, or for daily notices a local time. */
  due: number | LocalTime;
}

interface NoticesState {
  channels: Record<string, Parameters<Notices['createChannel']>[0]>;
  schedules: Schedule[];
  /** Current notices, oldest first. `seen` is true once a page has shown them. */
  shown: { notice: ShownNotice; seen: boolean }[];
  /** The notice that was pressed while the app wasn't listening. */
  pressed: ShownNotice | null;
}

type NoticeEvents = {
  press: { notice: ShownNotice };
  dismiss: { notice: ShownNotice };
  show: { notice: ShownNotice; silent: boolean };
  hide: { id: string };
};

export interface DeviceNotices extends Omit<Notices, 'on'>, Omit<NoticesPageSide, 'on'>, RedeliversEvents {
  on: BufferedEmitter<NoticeEvents>['on'];
  /** Shows a scheduled notice now. */
  due(id: string): Promise<void>;
  shown(): ShownNotice[];
}

export async function createNotices(context: DeviceContext): Promise<DeviceNotices> {
  const initial: NoticesState = { channels: {}, schedules: [], shown: [], pressed: null };
  const saved = await savedState(context, 'notices', initial, isUsable);
  const state = saved.value;
  const events = new BufferedEmitter<NoticeEvents>((event) => {
    // Notices that were seen are still shown by the browser, or were dismissed there.
    if (event === 'show') for (const entry of state.shown) if (!entry.seen) tell(entry);
  });

  /** Errors are only logged: a full disk must not prevent notices. */
  const remember = () => saved.save().catch((error) => console.error('The notices could not be saved:', error));

  const tell = ({ notice }: NoticesState['shown'][number]) => events.emit('show', { notice, silent: isQuiet(notice) });
  // The notice's own importance wins over its channel's. With 2 it is quiet even in a channel of
  // 4; with neither, 3 counts and it isn't.
  const isQuiet = (notice: ShownNotice) =>
    (notice.importance ?? state.channels[notice.channelId]?.importance ?? LOW_IMPORTANCE + 1) <= LOW_IMPORTANCE;

  const show = (notice: ShownNotice) => {
    const entry = { notice, seen: false };
    const others = state.shown.filter((other) => other.notice.id !== notice.id);
    // `slice(-49)` keeps the newest 49, so the list has at most 50 with the new entry. A notice
    // with a known id moves to the end and is unseen again.
    state.shown = [...others.slice(1 - MOST_ON_SHOW), entry];
    tell(entry);
  };
  // Returns nothing for an unknown id, which is how a second press or dismissal of the same notice
  // ends without effect.
  const hide = (id: string): ShownNotice | undefined => {
    const notice = state.shown.find((entry) => entry.notice.id === id)?.notice;
    if (!notice) return undefined;
    state.shown = state.shown.filter((entry) => entry.notice !== notice);
    events.emit('hide', { id });
    return notice;
  };

  const fire = (schedule: Schedule) => {
    // Read before `due` moves on, so that a daily notice carries the time it was due.
    const time = momentDue(schedule);
    if (typeof schedule.due === 'string') schedule.due = nextDaily(schedule.due, Date.now());
    else state.schedules = state.schedules.filter((other) => other !== schedule);
    show({ time, ...schedule.notice });
  };

  let timer: NodeJS.Timeout | undefined;
  // Replaces the timer, so repeated calls leave just one. A notice due in 5 seconds waits 5,000
  // ms, an overdue one 0, and one in 30 days 60,000 before the next check. `unref` lets the
  // process end meanwhile.
  const watch = () => {
    clearTimeout(timer);
    if (!state.schedules.length) return;
    const next = Math.min(...state.schedules.map(momentDue));
    timer = setTimeout(fireDue, Math.min(Math.max(next - Date.now(), 0), LONGEST_WAIT_MS)).unref();
  };
  const fireDue = () => {
    // The zone comes first, because local times turn into moments by it.
    readZone();
    bringNear(state.schedules);
    // A list of its own, because `fire` moves or removes entries of `state.schedules`. The
    // earliest goes first, which keeps `shown` in order.
    const due = state.schedules.filter((schedule) => momentDue(schedule) <= Date.now());
    for (const schedule of due.sort((a, b) => momentDue(a) - momentDue(b))) fire(schedule);
    if (due.length) void remember();
    watch();
  };
  context.onClose(() => clearTimeout(timer));
  fireDue();

  /** Puts the new schedule in the place of the one with this id. Without one, it only takes that away. */
  const reschedule = (id: string, schedule?: Schedule) =>
    saved.change(() => {
      const before = state.schedules.filter(({ notice }) => notice.id === id);
      const after = schedule ? [schedule] : [];
      const swap = (old: Schedule[], next: Schedule[]) => {
        // Compares objects, not ids, so undoing takes out exactly the schedule that was put in.
        state.schedules = [...state.schedules.filter((other) => !old.includes(other)), ...next];
        watch();
      };
      swap(before, after);
      return () => swap(after, before);
    });

  return {
    on: (event, listener) => events.on(event, listener),
    async createChannel(channel) {
      state.channels[channel.id] = channel;
      await remember();
    },
    async show(notice) {
      const named = withId(notice);
      show(named);
      await remember();
      return named.id;
    },
    async schedule(notice, { at, repeat }) {
      // `NaN` would turn the minimum in `watch` into `NaN` for all schedules. A past time is
      // allowed and fires almost at once.
      if (!Number.isFinite(at)) throw new Error('A notice needs a time');
      readZone();
      const named = withId(notice);
      await reschedule(named.id, { notice: named, due: repeat === 'daily' ? localTime(at) : at });
      return named.id;
    },
    async scheduled() {
      return state.schedules.map((schedule) => ({
        notice: schedule.notice,
        at: momentDue(schedule),
        ...(typeof schedule.due === 'string' && { repeat: 'daily' as const }),
      }));
    },
    async remove(id) {
      if (hide(id)) await remember();
    },
    // Ends the schedule too, unlike `remove`.
    async cancel(id) {
      hide(id);
      await reschedule(id);
    },
    async settings() {
      return { exactAlarms: context.permissionAnswers.get('exactAlarms') ?? true };
    },
    // Does nothing, because schedules are always exact here.
    async openAlarmSettings() {},
    // Does nothing, because the page hides the contents.
    async setLocked() {},
    async launching() {
      const notice = state.pressed;
      if (!notice) return null;
      // Cleared before the save is awaited, so a second call in the meantime gets `null`.
      state.pressed = null;
      await remember();
      return notice;
    },
    async seen(id) {
      const entry = state.shown.find((other) => other.notice.id === id);
      if (!entry || entry.seen) return;
      entry.seen = true;
      await remember();
    },
    async pressed(id) {
      const notice = hide(id);
      if (!notice) return;
      // Without a listener the press waits for `launching`, even over a restart. A later one takes
      // its place.
      if (events.hasListeners('press')) events.emit('press', { notice });
      else state.pressed = notice;
      await remember();
    },
    redeliver(event, payload) {
      if (event !== 'press') return;
      state.pressed = (payload as NoticeEvents['press']).notice;
      void remember();
    },
    async dismissed(id) {
      const notice = hide(id);
      if (!notice) return;
      events.emit('dismiss', { notice });
      await remember();
    },
    async due(id) {
      const schedule = state.schedules.find((other) => other.notice.id === id);
      if (!schedule) throw new Error(`There is no scheduled notice "${id}"`);
      fire(schedule);
      watch();
      await remember();
    },
    shown: () => state.shown.map((entry) => entry.notice),
  };
}

/**
 * `Number.isFinite` rejects a text that is no date as well as `null`, which JSON makes of `NaN`.
 */
function isUsable({ channels, schedules, shown }: NoticesState): boolean {
  return (
    Object.keys(channels).every(Boolean) &&
    schedules.every((schedule) => schedule.notice.id && Number.isFinite(momentDue(schedule))) &&
    shown.every(({ notice }) => notice.id)
  );
}

/** Corrects daily notices that a wrong clock has moved far into the future. */
function bringNear(schedules: Schedule[]): void {
  const now = Date.now();
  for (const schedule of schedules) {
    // The next daily time is normally about a day away at most, 25 hours over a clock change, so
    // two days leave room. Single notices may be far off and stay as they are.
    if (typeof schedule.due === 'string' && momentOf(schedule.due) > now + 2 * DAY_MS) {
      schedule.due = nextDaily(schedule.due, now);
    }
  }
}

const withId = (notice: Notice): ShownNotice => ({ ...notice, id: notice.id ?? randomUUID() });

/**
 * Worked out anew at each call, so a daily notice follows a change of zone.
 */
const momentDue = ({ due }: Schedule) => (typeof due === 'string' ? momentOf(due) : due);
