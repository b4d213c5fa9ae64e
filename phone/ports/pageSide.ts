import type { AppActivity } from './appState.ts';
import type { CalendarEvent } from './calendar.ts';
import type { PickedFile } from './documents.ts';
import type { EntryPayloads } from './entries.ts';
import type { Events } from './events.ts';
import type { ShownNotice } from './notices.ts';
import type { PermissionName } from './permissions.ts';

/*
 * Internal operations and events of ports that the page and the device serve together. The device keeps the state and
 * decides; the page shows it, asks the user and reports back. The app doesn't use them.
 *
 * The device buffers events (notices, commands, entries) until somebody listens to them. So the page subscribes to its
 * internal events at the start, and to the app's events (`press`, `shared` …) only when the app itself listens.
 */

export interface NoticesPageSide
  extends Events<{
    /** `silent` is true if the notice's channel is quiet. A notice replaces an earlier one with the same id. */
    show: { notice: ShownNotice; silent: boolean };
    hide: { id: string };
  }> {
  /** The user has seen the notice. Otherwise the next page shows it again. */
  seen(id: string): Promise<void>;
  /** The app receives the event `press`, or `launching` returns the notice if the app isn't listening yet. */
  pressed(id: string): Promise<void>;
  dismissed(id: string): Promise<void>;
}

export interface PermissionsPageSide
  extends Events<{
    ask: { name: PermissionName };
  }> {
  answer(name: PermissionName, granted: boolean): Promise<void>;
}

export interface EntriesPageSide {
  /** Raises an event for a request in the page's URL, such as a shared text. */
  raise<Name extends keyof EntryPayloads>(event: Name, payload: EntryPayloads[Name]): Promise<void>;
}

export interface MachineFolder {
  path: string;
  /** Null at the top level. */
  parent: string | null;
  /** Folders first, then files, sorted by name. Hidden ones are last. */
  entries: { name: string; path: string; isFolder: boolean; size: number }[];
}

export interface DocumentsPageSide
  extends Events<{
    /** The app has saved a document in the shared storage. The page offers it as a download from `files.url(uri)`. */
    saved: { name: string; uri: string };
  }> {
  /** Lists a folder of this machine. Without a path, lists the last folder, or the home folder at first. */
  folders(path?: string, types?: string[]): Promise<MachineFolder>;
  /** Returns the address of the original file. */
  linked(path: string): Promise<PickedFile>;
  /** For small files. Large files are sent to `POST /upload?name=…`, which returns the same. */
  received(name: string, bytes: Uint8Array): Promise<PickedFile>;
}

export interface CalendarPageSide
  extends Events<{
    /** The page shows the event and offers the file as a download. */
    open: { id: string; event: CalendarEvent; file: { name: string; text: string } };
  }> {}

export type TestCommand =
  | { name: 'appState'; args: [state: AppActivity] }
  | { name: 'biometrics'; args: [outcome: string] }
  | { name: 'say'; args: [text: string, options?: { partial?: string[] }] }
  | { name: 'location'; args: [position?: { latitude: number; longitude: number }] }
  | { name: 'openRoute'; args: [route: string, params?: object] };

/** The last `biometrics` and `location` commands stay in effect. New pages receive them again. */
export type ControlPageSide = Events<{ command: TestCommand }>;

export interface VeyraNativeUtilsPageSide
  extends Events<{
    /** The page must reload immediately. */
    restart: undefined;
    /** From now on the page must send its console output. */
    logging: undefined;
  }> {
  log(lines: string[]): Promise<void>;
  /**
   * All installed packages as a zip. It is only sent if the version differs from the known one. "" if there are none.
   */
  pythonPackages(knownVersion: string): Promise<{ version: string; zip: Uint8Array | null }>;
}
