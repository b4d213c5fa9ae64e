/*
 * Drives the shared recogniser with a fake of the browser's speech recognition and compares the
 * events that come out, in their order. The listeners are attached once for all tests and write to
 * `heard`, which is emptied before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { recogniser } from './recogniser.ts';

/**
 * Keeps the newest instance in `last`, so that a test can call the handlers that the recogniser
 * has assigned to it. `stop` and `abort` call `onend` at once.
 */
class Recognition {
  static last: Recognition;
  onresult = (_event: { results: unknown[] }) => {};
  onerror = (_event: { error: string }) => {};
  onend = () => {};
  start = () => {};
  stop = () => this.onend();
  abort = () => this.onend();
  constructor() {
    Recognition.last = this;
  }
  /**
   * Builds one result as browsers do: a list of alternatives that also carries `isFinal`.
   */
  hear(texts: string[], isFinal: boolean) {
    this.onresult({
      results: [
        Object.assign(
          texts.map((transcript) => ({ transcript })),
          { isFinal },
        ),
      ],
    });
  }
}
let heard: unknown[] = [];
for (const event of ['partialResults', 'results', 'error'] as const) {
  recogniser.on(event, (payload) => heard.push([event, payload]));
}

beforeEach(() => {
  heard = [];
  vi.stubGlobal('webkitSpeechRecognition', Recognition);
});

test('an utterance ends in its results alone', async () => {
  await recogniser.start('en-US');
  Recognition.last.hear(['hello'], false);
  Recognition.last.hear(['hello there', 'hello their'], true);
  // An end after the results must not add an error.
  Recognition.last.onend();
  expect(heard).toEqual([
    ['partialResults', ['hello']],
    ['results', ['hello there', 'hello their']],
  ]);
});

test.each([
  ['available', true],
  ['downloadable', false],
  [undefined, false],
])('speech stays on this computer where the browser says that its package is %s', async (answer, isLocal) => {
  // Without an answer the method itself is missing, as in browsers that don't offer it.
  const available = answer && vi.fn(async () => answer);
  vi.stubGlobal('SpeechRecognition', Object.assign(class extends Recognition {}, { available }));
  expect(await recogniser.isLocal('pl-PL')).toBe(isLocal);
  await recogniser.start('pl-PL');
  expect(Recognition.last).toMatchObject({ processLocally: isLocal, lang: 'pl-PL' });
  if (available) expect(available).toHaveBeenCalledWith({ langs: ['pl-PL'], processLocally: true });
  // This name is preferred to the prefixed one, so it must be gone before the next tests.
  vi.stubGlobal('SpeechRecognition', undefined);
});

test.each([
  ['not-allowed', 5],
  ['network', 5],
  ['no-speech', 7],
])('"%s" has code %i', async (error, code) => {
  await recogniser.start('en-US');
  Recognition.last.onerror({ error });
  // The end that follows an error must not add a second one.
  Recognition.last.onend();
  expect(heard).toEqual([['error', expect.objectContaining({ code })]]);
});

test('a browser without a recogniser is a lasting failure, and a destroyed one says nothing', async () => {
  await recogniser.start('en-US');
  // The fake's `abort` calls `onend`, which would emit an error if the utterance weren't marked as
  // answered before.
  await recogniser.destroy();
  expect(heard).toEqual([]);
  vi.stubGlobal('webkitSpeechRecognition', undefined);
  await recogniser.start('en-US');
  // The error comes from a timer, after `start` has resolved.
  await vi.waitFor(() => expect(heard).toEqual([['error', expect.objectContaining({ code: 5 })]]));
});
