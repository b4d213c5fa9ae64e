import { isThisYear, startOfDay } from 'date-fns';
import type { AlertButton } from '../../../phone/ports/alerts.ts';
import type { ShownNotice } from '../../../phone/ports/notices.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { interfaceLanguage, t } from '../../i18n/translation.ts';
import type { InterimResult } from '../chat/context/contextSources.ts';
import { ask } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { readWhole } from '../utils/numbers.ts';

const WEEK_MS = 7 * 86_400_000;
const ALARM_LINK = 'veyra://alarm/';
const EVENT_LINK = 'veyra://calendar/';
const CLOSE: AlertButton = { text: 'Close', style: 'cancel' };

/** "Tue 3:00 PM", with the date if that is further away than a week, and the year if it is another one. */
export function dayAndTime(at: number, isWholeDay = false): string {
  const isSoon = Math.abs(at - Date.now()) < WEEK_MS - 86_400_000;
  return new Intl.DateTimeFormat(interfaceLanguage(), {
    weekday: 'short',
    ...(!(isSoon && !isWholeDay) && { day: 'numeric', month: 'short' }),
    // On 6 January, "on 3 January" means next year's.
    ...(!isSoon && !isThisYear(at) && { year: 'numeric' }),
    ...(!isWholeDay && { hour: 'numeric', minute: '2-digit' }),
  }).format(at);
}

/** Nothing rings while the app is closed. */
export const leaveOpen = () => t('Leave Veyra open until then.');

/** The card of an alarm or timer. Pressing it opens the window below. */
export const alarmCard = (id: string, title: string, at: number): Omit<InterimResult, 'icon'> => ({
  title,
  snippet: dayAndTime(at),
  note: leaveOpen(),
  link: `${ALARM_LINK}${encodeURIComponent(id)}/${at}`,
});

/** When the alarm or timer of a card rings. NaN for other cards. */
export const ringsAt = (card: Pick<InterimResult, 'link'> | null): number =>
  Number(/^veyra:\/\/alarm\/.*\/(\d+)$/.exec(card?.link ?? '')?.[1]);

export const eventLink = (eventId: string) => EVENT_LINK + eventId;

type Scheduled = { notice: ShownNotice; at: number };

/** Alarms, timers and events that are set, whoever has set them. Other notices are messages that characters will send. */
export async function whatIsScheduled(): Promise<Scheduled[]> {
  const all = await phone.notices.scheduled();
  const set = all.filter(({ notice }) => notice.category === 'alarm' || notice.category === 'event');
  return set.sort((a, b) => a.at - b.at);
}

export function scheduledCard({ notice, at }: Scheduled): InterimResult {
  const { id, title, eventId, time = at } = notice;
  if (eventId === undefined) return { ...alarmCard(id, title, at), icon: 'tools/alarm.webp' };
  const isWholeDay = time === startOfDay(time).getTime();
  const snippet = dayAndTime(time, isWholeDay);
  return { title, snippet, note: leaveOpen(), link: eventLink(eventId), icon: 'tools/calendar.webp' };
}

/** Shows an alarm, timer or event, which the user can delete. Returns false for other links. */
export async function openScheduled(link: string): Promise<boolean> {
  if (link.startsWith(EVENT_LINK)) await openEvent(link.slice(EVENT_LINK.length));
  else if (link.startsWith(ALARM_LINK)) await openAlarm(link.slice(ALARM_LINK.length));
  else return false;
  return true;
}

async function openEvent(id: string): Promise<void> {
  try {
    await phone.calendar.open(id);
  } catch (error) {
    if (!messageOf(error).includes('does not exist')) throw error;
    await ask('Calendar', 'It was deleted.', [CLOSE]);
  }
}

async function openAlarm(link: string): Promise<void> {
  const [id = '', moment = ''] = link.split('/');
  const known = (await whatIsScheduled()).find(({ notice }) => notice.id === decodeURIComponent(id));
  const at = known?.at ?? readWhole(moment);
  const pieces = { time: dayAndTime(at) };
  if (!known) {
    await ask('Alarm · {{time}}', at > Date.now() ? 'It was deleted.' : 'It has rung.', [CLOSE], { pieces });
    return;
  }
  const buttons = [{ text: 'Delete', style: 'destructive' } as const, CLOSE];
  const pressed = await ask('Alarm · {{time}}', '{{name}}', buttons, {
    pieces: { ...pieces, name: known.notice.title },
  });
  if (pressed === 0) await phone.notices.cancel(known.notice.id);
}
