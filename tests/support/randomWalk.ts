import { expect } from 'vitest';
import { DEFAULT_INFERENCE_SETTINGS } from '../../app/models/User.ts';
import type { ChatService, MessageListener } from '../../app/services/chat/ChatService.ts';
import type { ChatStart } from '../../app/services/chat/replies/startREPL.ts';
import type { ChatState } from '../../app/services/chat/turns/ChatState.ts';
import { UserSettingsService } from '../../app/services/settings/UserSettingsService.ts';
import { makeStartFolders } from '../../app/services/startup/storageFolders.ts';
import { sleep } from '../../app/services/utils/values.ts';
import { withoutPage } from '../../phone/device/shared/withoutPage.ts';
import { connectPhone, type Phone } from '../../phone/ports/phone.ts';
import { device } from './testDevice.ts';

// Tests that press everything in a chat in random order. WALKS=1-300 takes more of them than the usual few.
const [FIRST = 1, LAST = 4] = (process.env.WALKS ?? '').split('-').filter(Boolean).map(Number);
export const SEEDS = Array.from({ length: LAST - FIRST + 1 }, (_, index) => FIRST + index);

/** The chat has been quiet for so long. */
const QUIET_MS = 400;
const PATIENCE_MS = 20_000;

/** The same numbers for the same seed, from 0 to 1. */
function random(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** For all walks of a file. Calls take time, as over the connection between page and device: others come in between. */
export async function prepareWalks(): Promise<void> {
  const ports = { ...withoutPage(), ...device.ports } as Phone;
  const { store, database, files } = ports;
  connectPhone({ ...ports, store: slow(store), database: slow(database), files: slow(files) });
  await makeStartFolders();
  const modelPath = '/documents/models/a.gguf';
  await UserSettingsService.saveInferenceSettings({ ...DEFAULT_INFERENCE_SETTINGS, modelPath });
}

function slow<Port extends object>(port: Port): Port {
  return new Proxy(port, {
    get(target, name) {
      const value: unknown = Reflect.get(target, name);
      if (typeof value !== 'function' || name === 'on') return value;
      return async (...args: unknown[]) => {
        await sleep(2);
        const result = await value.apply(target, args);
        await sleep(2);
        return result;
      };
    },
  });
}

/** Engines that are slow, sometimes say nothing, and break down now and then. Use it in place of `startREPL.ts`. */
export const engines = {
  running: 0,
  chance: random(0),
  /** What they say among other words. */
  phrases: [] as string[],
};

export async function startREPL({ onReady }: ChatStart): Promise<ChatService> {
  const { chance, phrases } = engines;
  let state: 'idle' | 'replying' | 'stopping' | 'gone' = 'idle';
  let onMessage: MessageListener = () => {};
  let onError = (_problem: string) => {};
  await sleep(chance() * 20);
  engines.running++;

  const after = async (ms: number, act: () => void) => {
    await sleep(ms);
    if (state !== 'gone') act();
  };
  const write = async () => {
    if (chance() < 0.06) throw new Error(chance() < 0.6 ? 'language model has stopped' : 'no room');
    if (state !== 'idle') throw new Error('Two requests at once');
    state = 'replying';
    void say('', Math.floor(chance() * 6));
  };
  const say = async (text: string, words: number): Promise<void> => {
    if (!words || state !== 'replying') return after(chance() * 10, end);
    await after(chance() * 25, () => {
      const piece =
        chance() < 0.1 && phrases.length ? (phrases[Math.floor(chance() * phrases.length)] ?? '') : `w${words} `;
      onMessage(text + piece, piece);
      void say(text + piece, words - 1);
    });
  };
  const end = () => {
    state = 'idle';
    if (chance() < 0.05) onError('broke down');
    else onReady();
  };
  void after(chance() * 60, () => (chance() < 0.06 ? onError('out of memory') : onReady()));
  return {
    sendMessage: write,
    regenLastMessage: write,
    continueLastMessage: write,
    sendRawMessage: write,
    async stopGenerating() {
      if (state === 'replying') state = 'stopping';
    },
    infer: async () => '',
    onMessage: (listener) => (onMessage = listener),
    onError: (listener) => (onError = listener),
    onReady() {},
    onProgress() {},
    onStats() {},
    onInfer() {},
    hasInContext: () => false,
    dispose() {
      if (state !== 'gone') engines.running--;
      state = 'gone';
    },
  };
}

/** A user who presses at random, and remembers each word that must not get lost. */
export class Walk {
  readonly chance: () => number;
  private readonly words = new Set<string>();
  private readonly touched = new Set<number>();
  private readonly log: string[] = [];
  private count = 0;

  /** `look`: the chat as it is now. */
  constructor(
    seed: number,
    private readonly look: () => ChatState,
  ) {
    this.chance = random(seed);
    engines.chance = random(seed + 1_000_000);
  }

  pick<Item>(items: readonly Item[]): Item {
    return items[Math.floor(this.chance() * items.length)] as Item;
  }

  /** A text with another word at its end. */
  write(text: string): string {
    const word = `t${this.count++}x`;
    this.words.add(word);
    return `${text} ${word}`.trim();
  }

  /** Any message that wasn't edited or deleted yet. None while a reloaded chat still reads them. */
  pickMessage() {
    const { phase, entries } = this.look();
    if (phase === 'loading') return undefined;
    const message = this.pick(entries.filter(({ timestamp }) => !this.touched.has(timestamp)));
    if (message) this.touched.add(message.timestamp);
    return message;
  }

  /** The user deletes it. */
  forget(text: string): void {
    for (const word of text.match(/\bt\d+x/g) ?? []) this.words.delete(word);
  }

  /** Presses so many times. A step that is there twice comes twice as often. */
  async go(count: number, steps: readonly (() => unknown)[]): Promise<void> {
    for (let i = 0; i < count; i++) {
      const step = this.pick(steps);
      const { phase, inputText, entries } = this.look();
      this.log.push(
        `${i} ${step.name} [${phase}] "${inputText}" < ${entries.map(({ message }) => `"${message}"`).join(' < ')}`,
      );
      await step();
      if (this.chance() < 0.4) await sleep(this.pick([0, 1, 5, 30]));
    }
  }

  readonly wait = () => sleep(this.pick([0, 3, 20, 60, 250]));

  /** Until it is the user's turn and nothing changes any more. `comeBack` starts an engine that has failed. */
  async settle(comeBack?: () => Promise<void>): Promise<void> {
    const end = Date.now() + PATIENCE_MS;
    for (let quietSince = Date.now(); Date.now() - quietSince < QUIET_MS; await sleep(10)) {
      const { phase, engineError } = this.look();
      const isBroken = comeBack && engineError !== null;
      if (isBroken) await comeBack();
      if (isBroken || phase !== "user's turn") quietSince = Date.now();
      expect(Date.now(), this.report(`stuck while ${phase}`)).toBeLessThan(end);
    }
  }

  /** Each word must be in the chat or in the message field, once. */
  checkWords(): void {
    const { entries, inputText } = this.look();
    const all = [...entries.map(({ message }) => message), inputText].join('\n').match(/\bt\d+x/g) ?? [];
    const wrong = [...this.words].filter((word) => all.filter((other) => other === word).length !== 1);
    expect(wrong, this.report(`these are lost or twice in: ${all}`)).toEqual([]);
  }

  report = (problem: string) => `${problem}\n${this.log.join('\n')}\n`;
}
