import { beforeEach, expect, test, vi } from 'vitest';
import { speech } from './speech.ts';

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
  expect(spoken.map(({ text }) => text)).toEqual(['One']);
  spoken[0]?.onend();
  await speech.stop();
  await speech.stop();
  expect(heard).toEqual(['start a', 'finish a', 'start b', 'cancel b', 'cancel c']);
});
