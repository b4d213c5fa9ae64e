import { beforeEach, expect, test, vi } from 'vitest';
import { connection } from './connection.ts';
import { PageSpeech } from './speech.ts';

const nobody = async (): Promise<never> => {
  throw new Error('The browser has voices.');
};
const speech = new PageSpeech({ status: nobody, voices: nobody, say: nobody });

/** A browser's voice that speaks until told otherwise. */
class Utterance {
  onstart = () => {};
  onend = () => {};
  onerror = () => {};
  constructor(readonly text: string) {}
}
const spoken: Utterance[] = [];
const heard: string[] = [];

beforeEach(() => {
  vi.stubGlobal('SpeechSynthesisUtterance', Utterance);
  vi.stubGlobal('speechSynthesis', {
    getVoices: () => [{ voiceURI: 'v', name: 'V', lang: 'en' }],
    speak: (utterance: Utterance) => {
      spoken.push(utterance);
      utterance.onstart();
    },
    // Browsers raise an error for what they drop.
    cancel: () => spoken.at(-1)?.onerror(),
  });
});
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
  expect(heard).toEqual(['start a', 'finish a', 'start b', 'cancel c', 'cancel b']);
});

test('a text that is stopped before the browser has it is never heard', async () => {
  spoken.length = 0;
  speech.speak('Four', null, 'd');
  await speech.stop('d');
  expect(spoken).toEqual([]);
  expect(heard.at(-1)).toBe('cancel d');
});

test('nothing more is heard from a window that another one has replaced', async () => {
  connection.state = 'replaced';
  await expect(speech.speak('Five')).rejects.toThrow('The phone did not answer.');
  expect(spoken).toEqual([]);
});
