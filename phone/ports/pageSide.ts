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
    /** `silent`: its channel is quiet. The same id replaces. */
    show: { notice: ShownNotice; silent: boolean };
    hide: { id: string };
  }> {
  /** The user has seen it. Until then each new page gets it again. */
  seen(id: string): Promise<void>;
  /** The app gets it as `press`, or through `launching` when it doesn't listen yet. */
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
  /** Something came in through the page's own address, such as a shared text. */
  raise<Name extends keyof EntryPayloads>(event: Name, payload: EntryPayloads[Name]): Promise<void>;
}

export interface MachineFolder {
  path: string;
  /** Null at the top. */
  parent: string | null;
  /** Folders first, then files, each by name; hidden ones last. */
  entries: { name: string; path: string; isFolder: boolean; size: number }[];
}

export interface DocumentsPageSide
  extends Events<{
    /** The app saved a document outside itself: the page offers it as a download, from `files.url(uri)`. */
    saved: { name: string; uri: string };
  }> {
  /** A folder of this machine; without a path the one that was asked for last, at first the home folder. */
  folders(path?: string, types?: string[]): Promise<MachineFolder>;
  /** The address of a file where it lies. */
  linked(path: string): Promise<PickedFile>;
  /** Small files only; large ones go to `POST /upload?name=…`, which answers the same. */
  received(name: string, bytes: Uint8Array): Promise<PickedFile>;
}

export interface CalendarPageSide
  extends Events<{
    /** The page shows the event and offers the file. */
    open: { event: CalendarEvent; file: { name: string; text: string } };
  }> {}

export type TestCommand =
  | { name: 'appState'; args: [state: AppActivity] }
  | { name: 'biometrics'; args: [outcome: string] }
  | { name: 'say'; args: [text: string, options?: { partial?: string[] }] }
  | { name: 'location'; args: [position?: { latitude: number; longitude: number }] }
  | { name: 'openRoute'; args: [route: string, params?: object] };

/** The last `biometrics` and `location` hold until told otherwise: a new page gets them again. */
export type ControlPageSide = Events<{ command: TestCommand }>;

export interface VeyraNativeUtilsPageSide
  extends Events<{
    /** The page loads itself anew at once. */
    restart: undefined;
    /** Whether the page shall send its console's lines. */
    logging: boolean;
  }> {
  log(lines: string[]): Promise<void>;
  /** All installed packages in a zip, which comes only if their version isn't the known one. "" stands for none. */
  pythonPackages(knownVersion: string): Promise<{ version: string; zip: Uint8Array | null }>;
}
