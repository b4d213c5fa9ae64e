import type { Events } from './events.ts';

export interface Notice {
  id?: string;
  title: string;
  body?: string;
  channelId: string;
  category?: string;
  importance?: number;
  largeIcon?: string;
  pressAction?: 'default';
  /** The time that alarms and reminders show. Usually the scheduled time, but the notice may be shown much later. */
  time?: number;
  /** The calendar's event of which it reminds. */
  eventId?: string;
}

export type ShownNotice = Notice & { id: string };

export interface Notices extends Events<{ press: { notice: ShownNotice }; dismiss: { notice: ShownNotice } }> {
  createChannel(channel: { id: string; name: string; importance?: number; sound?: string }): Promise<void>;
  show(notice: Notice): Promise<string>;
  schedule(notice: Notice, trigger: { at: number; repeat?: 'daily' }): Promise<string>;
  scheduled(): Promise<{ notice: ShownNotice; at: number; repeat?: 'daily' }[]>;
  remove(id: string): Promise<void>;
  cancel(id: string): Promise<void>;
  settings(): Promise<{ exactAlarms: boolean }>;
  openAlarmSettings(): Promise<void>;
  /**
   * A new page must call this before any notice is shown. While the app is locked, notices don't show their content.
   */
  setLocked(isLocked: boolean): Promise<void>;
  /** The notice that was pressed to open this page. Returned only once. */
  launching(): Promise<ShownNotice | null>;
}
