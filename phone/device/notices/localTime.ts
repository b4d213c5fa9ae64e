export const DAY_MS = 24 * 60 * 60 * 1000;

/** A date and time without a time zone, such as "2027-03-28T08:00:00.000". */
export type LocalTime = string;

/** Updates the time zone of this process. Node reads it again only when this variable is set. */
export function readZone(): void {
  const { TZ } = process.env;
  if (TZ === undefined) delete process.env.TZ;
  else process.env.TZ = TZ;
}

export function localTime(at: number): LocalTime {
  return new Date(at - new Date(at).getTimezoneOffset() * 60_000).toISOString().slice(0, -1);
}

/** The moment at which the local clock shows this time. If a clock change skips it, the moment just after. */
export function momentOf(time: LocalTime): number {
  return new Date(time).getTime();
}

/** The next moment after `now` with the same time of day. */
export function nextDaily(time: LocalTime, now: number): LocalTime {
  // Ignores clock changes. The loop below corrects the result.
  const missed = Math.floor((now - momentOf(time)) / DAY_MS) - 1;
  let next = laterByDays(time, missed);
  while (momentOf(next) <= now) next = laterByDays(next, 1);
  return next;
}

function laterByDays(time: LocalTime, days: number): LocalTime {
  return new Date(new Date(`${time}Z`).getTime() + days * DAY_MS).toISOString().slice(0, -1);
}
