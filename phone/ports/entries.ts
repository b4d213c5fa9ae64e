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
  headless: { task: 'TextProcessingService'; data: HeadlessData };
}

/** Requests from outside the app: shared texts, shortcuts, the assistant. They are queued until a page listens. */
export type Entries = Events<EntryPayloads>;
