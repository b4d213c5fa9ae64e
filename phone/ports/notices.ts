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
  /** A moment that alarms and reminders name. By itself it is when a scheduled notice is due: it may show much later. */
  time?: number;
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
  /** Nothing shows before a new page has said it. While the app is locked, a notice says only that there is one. */
  setLocked(isLocked: boolean): Promise<void>;
  /** The notice whose press opened this page, given once. */
  launching(): Promise<ShownNotice | null>;
}
