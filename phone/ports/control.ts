/*
 * Raises what otherwise comes from the system or the user, such as notices, shared texts, speech
 * and changes of the app's state. Two calls read something back instead: `shownNotices` and
 * `sharedFiles`. The types come from the other ports, so a change there reaches the tests at
 * compile time.
 */
import type { AppActivity } from './appState.ts';
import type { Contact } from './contacts.ts';
import type { PickedFile } from './documents.ts';
import type { HeadlessData } from './entries.ts';
import type { FetchStatus } from './fetch.ts';
import type { ShownNotice } from './notices.ts';
import type { PermissionName } from './permissions.ts';
import type { SystemInfo } from './system.ts';

/** Simulates the phone and its user in tests. Only available if the device was started for tests. */
export interface Control {
  /**
   * Takes the id of a notice, such as the one that `setTimer` returns.
   */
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
  /** Resolves when the app has finished the fetch. */
  backgroundFetch(): Promise<void>;
  fetchTimeout(): Promise<void>;
  fetchStatus(status: FetchStatus): Promise<void>;
  appState(state: AppActivity): Promise<void>;
  biometrics(outcome: string): Promise<void>;
  say(text: string, options?: { partial?: string[] }): Promise<void>;
  permission(name: PermissionName | 'appearOnTop' | 'exactAlarms' | 'folder', granted: boolean): Promise<void>;
  /**
   * Takes a part of the system's values, so a test names just those that matter to it.
   */
  system(info: Partial<SystemInfo>): Promise<void>;
  contacts(list: Contact[]): Promise<void>;
  location(position?: { latitude: number; longitude: number }): Promise<void>;
  sharedFiles(): Promise<PickedFile[]>;
  openRoute(name: string, params?: object): Promise<void>;
}
