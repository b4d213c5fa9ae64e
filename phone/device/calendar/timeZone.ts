const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const YEARS = 10;

/** The local time at an offset from UTC in minutes. */
export const shownAt = (at: number, offset: number): string =>
  new Date(at + offset * MINUTE_MS).toISOString().slice(0, 19).replace(/[-:]/g, '');

export const wallTime = (at: number): string => shownAt(at, offsetAt(at));

/** This machine's time zone. Undefined if it is always UTC. */
export function ownZone(): string | undefined {
  const { timeZone } = new Intl.DateTimeFormat().resolvedOptions();
  return /^(Etc\/)?(UTC|GMT|Greenwich|Universal|Zulu)$/i.test(timeZone) ? undefined : timeZone;
}

/** Describes the clock changes of this machine's time zone in the following years, for other calendars. */
export function describeZone(zone: string, from: number): string[] {
  const start = new Date(new Date(from).getFullYear(), 0, 1).getTime();
  const changes = new Map<string, string[]>();
  let offset = offsetAt(start);
  const first = offset;
  for (let at = start; at < start + YEARS * 366 * 24 * HOUR_MS; at += HOUR_MS) {
    const next = offsetAt(at);
    if (next === offset) continue;
    // In local time before the change.
    const shown = shownAt(at, offset);
    const key = `${offset} ${next}`;
    changes.set(key, [...(changes.get(key) ?? []), shown]);
    offset = next;
  }
  return [
    'BEGIN:VTIMEZONE',
    `TZID:${zone}`,
    ...observance(first, first, ['19700101T000000']),
    ...[...changes].flatMap(([key, times]) => {
      const [before = 0, behind = 0] = key.split(' ').map(Number);
      return observance(before, behind, times);
    }),
    'END:VTIMEZONE',
  ];
}

function observance(before: number, behind: number, [first = '', ...others]: string[]): string[] {
  const kind = behind > before ? 'DAYLIGHT' : 'STANDARD';
  return [
    `BEGIN:${kind}`,
    `DTSTART:${first}`,
    ...(others.length ? [`RDATE:${others.join(',')}`] : []),
    `TZOFFSETFROM:${signed(before)}`,
    `TZOFFSETTO:${signed(behind)}`,
    `END:${kind}`,
  ];
}

/** Offset from UTC in minutes. */
const offsetAt = (at: number) => -new Date(at).getTimezoneOffset();

function signed(minutes: number): string {
  const size = Math.abs(minutes);
  const parts = [Math.floor(size / 60), size % 60].map((part) => String(part).padStart(2, '0'));
  return (minutes < 0 ? '-' : '+') + parts.join('');
}
