export const DAY_MS = 24 * 60 * 60 * 1000;

/** A date and time of day as a clock on the wall shows it, such as "2027-03-28T08:00:00.000". It knows no zone. */
export type LocalTime = string;

/** After a journey: a process goes on in the zone of its start, until something changes this variable. */
export function readZone(): void {
  const { TZ } = process.env;
  if (TZ === undefined) delete process.env.TZ;
  else process.env.TZ = TZ;
}

export function localTime(at: number): LocalTime {
  return new Date(at - new Date(at).getTimezoneOffset() * 60_000).toISOString().slice(0, -1);
}

/** The moment when the clock shows this. Where a clock change skips the time, the moment just after. */
export function momentOf(time: LocalTime): number {
  return new Date(time).getTime();
}

/** The same time of day on the first day that makes it later than `now`, also when `time` itself is far off. */
export function nextDaily(time: LocalTime, now: number): LocalTime {
  // Counted as if there were no clock changes; a day too few or too many is put right below.
  const missed = Math.floor((now - momentOf(time)) / DAY_MS) - 1;
  let next = laterByDays(time, missed);
  while (momentOf(next) <= now) next = laterByDays(next, 1);
  return next;
}

function laterByDays(time: LocalTime, days: number): LocalTime {
  return new Date(new Date(`${time}Z`).getTime() + days * DAY_MS).toISOString().slice(0, -1);
}
