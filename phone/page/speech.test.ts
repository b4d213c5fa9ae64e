/*
 * Drives one `PageSpeech` against a stubbed browser and a fake device, and checks its events and
 * its choice of voice. An utterance starts inside `speak` and stays open until a test calls
 * `onend` or `onerror`. The tests share `speech`, `spoken`, `heard` and `voices`, so their order
 * matters and some empty `spoken` first.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { connection } from './connection.ts';
import { PageSpeech } from './speech.ts';

// The fake `play` hands the sound straight back, so a text spoken by the device finishes without
// being played.
vi.mock('./sound/openSpeaker.ts', () => ({ openSpeaker: async () => ({ play: (sound: unknown) => sound }) }));

const device = {
  status: async () => 'success',
  voices: async () => [{ id: 'own', name: 'Own', language: 'de' }],
  say: vi.fn(async () => ({ rate: 1, pieces: (async function* () {})() })),
};
const speech = new PageSpeech(device);

const voice = (voiceURI: string, lang: string, rest = {}) => ({
  voiceURI,
  name: voiceURI,
  lang,
  localService: true,
  ...rest,
});
let voices = [voice('v', 'en-US')];

/** A browser's voice that speaks until told otherwise. */
class Utterance {
  voice = { voiceURI: '' };
  onstart = () => {};
  onend = () => {};
  onerror = (_event: { error: string }) => {};
  constructor(readonly text: string) {}
}
const spoken: Utterance[] = [];
const heard: string[] = [];

beforeEach(() => {
  vi.stubGlobal('SpeechSynthesisUtterance', Utterance);
  vi.stubGlobal('speechSynthesis', {
    getVoices: () => voices,
    speak: (utterance: Utterance) => {
      spoken.push(utterance);
      utterance.onstart();
    },
    // Browsers raise an error for what they drop.
    cancel: () => spoken.at(-1)?.onerror({ error: 'canceled' }),
  });
});
// Subscribed once for the shared instance. `heard` is never emptied: the first test compares the
// whole list, a later one just its last entry.
for (const event of ['start', 'finish', 'cancel'] as const) {
  speech.on(event, (_payload, { run }) => heard.push(`${event} ${run}`));
}

test('texts follow each other, and each ends exactly once under its own run', async () => {
  await speech.speak('One', null, 'a');
  await speech.speak('Two', null, 'b');
  await speech.speak('Three', null, 'c');
  await vi.waitFor(() => expect(spoken.map(({ text }) => text)).toEqual(['One']));
  spoken[0]?.onend();
  await vi.waitFor(() => expect(spoken).toHaveLength(2));
  await speech.stop();
  await speech.stop();
  // `stop` cancels the waiting texts before it aborts the current one, so c comes before b. The
  // second `stop` finds nothing and adds no event.
  expect(heard).toEqual(['start a', 'finish a', 'start b', 'cancel c', 'cancel b']);
});

test('a voice that fails says why, unless it was only interrupted', async () => {
  const reasons: (string | undefined)[] = [];
  const forget = speech.on('cancel', (reason) => reasons.push(reason));
  for (const error of ['network', 'synthesis-failed', 'interrupted']) {
    spoken.length = 0;
    await speech.speak('Far', 'v', 'f');
    await vi.waitFor(() => expect(spoken).toHaveLength(1));
    spoken[0]?.onerror({ error });
  }
  await vi.waitFor(() => expect(reasons).toHaveLength(3));
  forget();
  expect(reasons).toEqual([expect.stringContaining('internet'), expect.stringContaining("can't speak"), undefined]);
});

test('a text that is stopped before the browser has it is never heard', async () => {
  spoken.length = 0;
  speech.speak('Four', null, 'd');
  // `speak` has already made the text current, but the search for a voice is still pending. The
  // abort is noticed after that search, before the browser gets the utterance.
  await speech.stop('d');
  expect(spoken).toEqual([]);
  expect(heard.at(-1)).toBe('cancel d');
});

test('without a choice a voice of this machine speaks the language of the page', async () => {
  vi.stubGlobal('document', { documentElement: { lang: 'ru' } });
  const online = voice('far', 'ru-RU', { localService: false, default: true });
  const speaker = async (id: string | null = null) => {
    spoken.length = 0;
    device.say.mockClear();
    await speech.speak('Six', id, 'e');
    await vi.waitFor(() => expect(spoken.length + device.say.mock.calls.length).toBe(1));
    spoken[0]?.onend();
    return spoken[0]?.voice.voiceURI ?? ['device', (device.say.mock.calls as unknown[][])[0]?.[1]];
  };
  voices = [online, voice('en', 'en-US', { default: true }), voice('ru', 'ru_RU')];
  // The online default is passed over because it isn't local, and the English default because of
  // its language. "ru_RU" counts as "ru", as both separators are accepted.
  expect(await speaker()).toBe('ru');
  voices = [online, voice('en', 'en-US')];
  // No local voice speaks Russian and the device reports success, so the device gets the language
  // instead of a voice's id.
  expect(await speaker()).toEqual(['device', 'ru']);
  expect(await speaker('far')).toBe('far');
  voices = [online];
  expect((await speech.voices()).map(({ id, isOnline = false }) => [id, isOnline])).toEqual([
    ['own', false],
    ['far', true],
  ]);
  // With no local voice in the browser, an id it doesn't know goes to the device unchanged.
  expect(await speaker('own')).toEqual(['device', 'own']);
  voices = [voice('v', 'en-US')];
});

test('nothing more is heard from a window that another one has replaced', async () => {
  // This state isn't reset, so a test added after this one couldn't speak.
  connection.state = 'replaced';
  await expect(speech.speak('Five')).rejects.toThrow("Veyra isn't running.");
  expect(spoken).toEqual([]);
});
