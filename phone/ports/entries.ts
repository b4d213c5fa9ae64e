import type { Events } from './events.ts';

export type HeadlessData =
  | { action: string; text: string }
  | {
      action: string;
      taskId: string;
      modelPath: string;
      sysPrompt: string;
      prompt: string;
      sysPromptStart: string;
      sysPromptEnd: string;
      antiprompt: string;
      inputPrefix: string;
      inputSuffix: string;
    };

export interface EntryPayloads {
  shared: { text?: string };
  shortcut: { userInfo?: { action: 'ProcessText'; text: string } };
  assistant: { initialMessage?: string };
  assistantClosed: undefined;
  /** Another program's request. Each new connection gets it again until `finishHeadless` is called for it. */
  headless: { id: string; task: 'TextProcessingService'; data: HeadlessData };
}

/** Requests from outside the app: shared texts, shortcuts, the assistant. They are queued until a page listens. */
export interface Entries extends Events<EntryPayloads> {
  /** The app has done what the other program has asked for. */
  finishHeadless(id: string): Promise<void>;
}

/** The text in a page's address: apps that were installed with an older manifest share short texts there. "" for none. */
export const sharedTextIn = (query: URLSearchParams): string =>
  ['shared-title', 'shared-text', 'shared-address']
    .map((name) => query.get(name))
    .filter(Boolean)
    .join('\n');
