/** Whether a day is meant. Several conditions of one time must all hold: "Tuesday, 12 January". */
export type DayCondition = (date: Date, today: Date) => boolean;

const DAY_MS = 86_400_000;
/** Ten years, for a date with a year. */
const FARTHEST = 3660;
/** In the place of a weekday. */
const MONDAY_TO_FRIDAY = 7;
export const WEEKEND = 8;

const dayNumber = (date: Date) => Math.round(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / DAY_MS);
const daysFrom = (today: Date, date: Date) => dayNumber(date) - dayNumber(today);
/** Weeks begin on Monday. The first day of 1970 was a Thursday. */
const weekNumber = (date: Date) => Math.floor((dayNumber(date) + 3) / 7);
const monthNumber = (date: Date) => date.getFullYear() * 12 + date.getMonth();

export const startOf = (date: Date) => new Date(date.getFullYear(), date.getMonth(), date.getDate());

export const allOf =
  (...conditions: DayCondition[]): DayCondition =>
  (date, today) =>
    conditions.every((isMeant) => isMeant(date, today));

export const isToday: DayCondition = (date, today) => daysFrom(today, date) === 0;

export const inDays = (days: number): DayCondition =>
  days ? (date, today) => daysFrom(today, date) === Math.round(days) : isToday;

export const inWeeks =
  (weeks: number): DayCondition =>
  (date, today) =>
    weekNumber(date) - weekNumber(today) === weeks;

export const inMonths =
  (months: number): DayCondition =>
  (date, today) =>
    monthNumber(date) - monthNumber(today) === months;

/** From Sunday to Saturday, or one of the groups above. */
export const onWeekday =
  (weekday: number): DayCondition =>
  (date) => {
    const isFree = date.getDay() % 6 === 0;
    return weekday === MONDAY_TO_FRIDAY ? !isFree : weekday === WEEKEND ? isFree : date.getDay() === weekday;
  };

export const lastWeekday = (weekday: number) => allOf(onWeekday(weekday), (date, today) => daysFrom(today, date) < 0);

/** Not today. */
export const comingWeekday = (weekday: number) => allOf(onWeekday(weekday), (date, today) => daysFrom(today, date) > 0);

/** "Monday week", "a week from Monday". */
export const weeksAfter = (weekday: number, weeks = 1) =>
  allOf(onWeekday(weekday), (date, today) => daysFrom(today, date) > 7 * weeks);

/** "Tuesday 12". If no day soon is both, one of them means something else. */
export const onDatedWeekday = (weekday: number, day: number) =>
  allOf(onWeekday(weekday), onDay(day), (date, today) => daysFrom(today, date) < 35);

/** "Next Friday" is clear only if this week's has passed. */
export const nextWeekday = (weekday: number) =>
  allOf(onWeekday(weekday), inWeeks(1), (date, today) => daysFrom(today, date) <= 7);

export const onDay =
  (day: number): DayCondition =>
  (date) =>
    date.getDate() === day;

/** "The first Monday", and "the 18th, a Thursday". */
export const onNthWeekday = (nth: number, weekday: number) =>
  allOf(onWeekday(weekday), (date) => (nth > 5 ? date.getDate() : Math.ceil(date.getDate() / 7)) === nth);

/** The same day of another month, or its last one. */
export const monthsLater = (months: number): DayCondition =>
  allOf(inMonths(months), (date, today) => {
    const last = new Date(today.getFullYear(), today.getMonth() + months + 1, 0).getDate();
    return date.getDate() === Math.min(today.getDate(), last);
  });

/** Written like 20270131, or without the year. */
export const onDate =
  (written: number): DayCondition =>
  (date) => {
    const found = (date.getMonth() + 1) * 100 + date.getDate();
    return written === found || written === date.getFullYear() * 10_000 + found;
  };

/** The nearest day for which all conditions hold. The search begins some days after today. */
export function findDay(conditions: readonly DayCondition[], now: Date, begin = 0, step = 1): Date | undefined {
  const today = startOf(now);
  for (let days = begin; Math.abs(days) < FARTHEST; days += step) {
    const date = new Date(today.getFullYear(), today.getMonth(), today.getDate() + days);
    if (conditions.every((isMeant) => isMeant(date, today))) return date;
  }
  return undefined;
}
