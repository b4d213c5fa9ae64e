import type { AppActivity } from './appState.ts';
import type { Contact } from './contacts.ts';
import type { PickedFile } from './documents.ts';
import type { HeadlessData } from './entries.ts';
import type { FetchStatus } from './fetch.ts';
import type { ShownNotice } from './notices.ts';
import type { PermissionName } from './permissions.ts';
import type { SystemInfo } from './system.ts';

/** What a phone or its user would do. There only when the device is started for checks. */
export interface Control {
  dueNotice(id: string): Promise<void>;
  shownNotices(): Promise<ShownNotice[]>;
  pressNotice(id: string): Promise<void>;
  dismissNotice(id: string): Promise<void>;
  shareText(text?: string): Promise<void>;
  shortcut(text: string): Promise<void>;
  selectText(text: string): Promise<void>;
  openAssistant(initialMessage?: string): Promise<void>;
  closeAssistant(): Promise<void>;
  headless(data: HeadlessData): Promise<void>;
  /** Done once the app has finished it. */
  backgroundFetch(): Promise<void>;
  fetchTimeout(): Promise<void>;
  fetchStatus(status: FetchStatus): Promise<void>;
  appState(state: AppActivity): Promise<void>;
  biometrics(outcome: string): Promise<void>;
  say(text: string, options?: { partial?: string[] }): Promise<void>;
  permission(name: PermissionName | 'appearOnTop' | 'exactAlarms' | 'folder', granted: boolean): Promise<void>;
  system(info: Partial<SystemInfo>): Promise<void>;
  contacts(list: Contact[]): Promise<void>;
  location(position?: { latitude: number; longitude: number }): Promise<void>;
  sharedFiles(): Promise<PickedFile[]>;
  openRoute(name: string, params?: object): Promise<void>;
}
