import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { afterAll, expect, test } from 'vitest';
import { connectPhone, phone } from '../../../../phone/ports/phone.ts';
import type { Sound } from '../../../../phone/ports/player.ts';
import { device } from '../../../../tests/support/testDevice.ts';
import { TTSType } from '../../../models/TTSVoices.ts';

const asked: { url: string | undefined; key: unknown; body: unknown }[] = [];
let refusal = '';
const server = createServer(async (request, response) => {
  asked.push({ url: request.url, key: request.headers['xi-api-key'], body: await json(request) });
  response.writeHead(refusal ? 401 : 200).end(refusal || 'sound');
});
await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
globalThis.veyraConfig = { ELEVEN_LABS_API_BASE_URL: `http://127.0.0.1:${(server.address() as AddressInfo).port}` };
afterAll(() => void server.close());
const { TTSService } = await import('../TTSService.ts');

/** A sound that plays until it is stopped. */
const played: string[] = [];
let finish = (_how: 'ended' | 'stopped') => {};
const sound = (): Sound => ({
  duration: 60,
  play: () =>
    new Promise((resolve) => {
      finish = resolve;
    }),
  stop: async () => finish('stopped'),
  release: async () => {},
});
const alerts: string[] = [];
connectPhone({
  ...device.ports,
  player: {
    on: () => () => {},
    async load(path) {
      played.push(await phone.files.readText(path));
      return sound();
    },
  },
  alerts: { ...phone.alerts, show: async (title, message) => alerts.push(`${title}: ${message}`) },
});

test('an ElevenLabs voice requests each text; its files are deleted, and a stop ends the sound', async () => {
  const voice = { type: TTSType.ELEVEN_LABS, voiceId: 0, name: 'Ann', modelName: 'a/b', tags: [] };
  const service = await TTSService.createInstance(voice, false);
  const next = (on: 'onSpeechStart' | 'onSpeechEnd') => new Promise<void>((resolve) => service[on](resolve));
  const started = next('onSpeechStart');
  const ended = next('onSpeechEnd');
  service.queueTTS('Hello.');
  await started;
  expect(asked[0]).toMatchObject({ url: '/v1/text-to-speech/a%2Fb', body: { text: 'Hello.' } });
  expect(played).toEqual(['sound']);
  service.stopAndClearQueue();
  await ended;
  expect(await phone.files.list('/temporary')).toEqual([]);

  refusal = 'No such voice';
  const finished = new Promise<void>((resolve) => service.onTtsQueueFinished(resolve));
  service.queueTTS('Again.');
  await finished;
  expect(alerts).toEqual(['TTS Error: ElevenLabs error: No such voice']);
});
