import { cp, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { SherpaEvents } from '../phone/ports/Sherpa.ts';
import { RunningApp } from './support/app.ts';
import { Loudspeaker } from './support/loudspeaker.ts';
import {
  below,
  ESPEAK_DATA,
  installAppData,
  piperVoice,
  tones,
  voiceChatData,
  wavFile,
} from './support/speechModels.ts';

declare global {
  var events: { event: string; payload: unknown; run: string; at: number }[];
}

const VOICE = '/documents/app-data/voice';
const TEXT = 'One is first. Then two.';

let app: RunningApp;
let room: Loudspeaker;

beforeAll(async () => {
  app = await RunningApp.withoutPage();
  await installAppData(app.dataFolder, {
    ...below('voice', piperVoice('test.onnx')),
    ...below('voice-chat', voiceChatData()),
  });
  await cp(ESPEAK_DATA, join(app.dataFolder, 'roots', VOICE, 'espeak-ng-data'), { recursive: true });
  const said = join(app.dataFolder, 'said.wav');
  await writeFile(said, wavFile(tones([0, 1], [500, 0.5], [0, 0.3], [2000, 0.5], [0, 2], [500, 3])));
  app.browserOptions = [
    '--use-fake-ui-for-media-stream',
    '--use-fake-device-for-media-stream',
    `--use-file-for-fake-audio-capture=${said}%noloop`,
  ];
  room = await Loudspeaker.of(await app.openPage());
  await room.run(() => {
    globalThis.events = [];
    const names: (keyof SherpaEvents)[] = [
      'SPEECH_START',
      'SPEECH_END',
      'SHERPA_ERROR',
      'RECOGNISED_PARTIAL_SPEECH',
      'RECOGNISED_SPEECH',
    ];
    for (const event of names) {
      veyraPhone.Sherpa.on(event, (payload, { run }) => {
        events.push({ event, payload, run, at: performance.timeOrigin + performance.now() });
      });
    }
  });
  await room.run((folder) => veyraPhone.Sherpa.initTts(folder, 'test.onnx', `${folder}/espeak-ng-data`, 'cpu'), VOICE);
});
afterAll(() => app.close());

const say = (text: string, run: string) =>
  room.run((text, run) => veyraPhone.Sherpa.generateVoice(text, 0, 1, run), text, run);

/** The events of one run, after this number of texts has finished. */
async function outcome(run: string, texts = 1) {
  const isEnd = ({ event }: { event: string }) => event === 'SPEECH_END' || event === 'SHERPA_ERROR';
  await expect.poll(async () => (await eventsOf(run)).filter(isEnd).length, { interval: 20 }).toBe(texts);
  return eventsOf(run);
}
const eventsOf = (run: string) => room.run((run) => events.filter((event) => event.run === run), run);
const names = (events: { event: string }[]) => events.map(({ event }) => event);

test('before the first press a text fails, and after it sound is played', async () => {
  await say('Hello.', 'refused');
  expect(names(await outcome('refused'))).toEqual(['SHERPA_ERROR']);
  await app.page.mouse.click(200, 5);
  await say('Hello.', 'allowed');
  expect(names(await outcome('allowed'))).toEqual(['SPEECH_START', 'SPEECH_END']);
});

test('texts are played without a gap, with correct events', async () => {
  await room.recording();
  await say(TEXT, 'alone');
  await outcome('alone');
  const once = wholeSound(await room.recording());
  await say(TEXT, 'twice');
  await say(TEXT, 'twice');
  const [start, , , end] = await outcome('twice', 2);
  const { samples, times } = await room.recording();
  const first = samples.findIndex(Boolean);
  const silence = samples.indexOf(0, first + once.length) - first - once.length;
  expect([...samples.subarray(first, first + once.length)]).toEqual([...once]);
  expect(wholeSound({ samples }).length).toBeGreaterThan(2 * once.length);
  expect(silence).toBeLessThan(1600);
  const heardAt = (sample: number) => times[Math.floor(sample / 128)] ?? Number.NaN;
  expect(Math.abs((start?.at ?? 0) - heardAt(first))).toBeLessThan(50);
  expect(Math.abs((end?.at ?? 0) - heardAt(samples.findLastIndex(Boolean)))).toBeLessThan(300);
});

function wholeSound({ samples }: { samples: Int16Array }): Int16Array {
  return samples.subarray(samples.findIndex(Boolean), samples.findLastIndex(Boolean) + 1);
}

test('a stop ends only its own run within 100 ms', async () => {
  await say(TEXT, 'stopped');
  await say(TEXT, 'stopped');
  await new Promise((resolve) => setTimeout(resolve, 700));
  await room.recording();
  const stoppedAt = await room.run(async () => {
    const now = performance.timeOrigin + performance.now();
    await veyraPhone.Sherpa.stopTts('stopped');
    return now;
  });
  expect(names(await outcome('stopped', 2))).toEqual(['SPEECH_START', 'SPEECH_END', 'SPEECH_END']);
  const { samples, times } = await room.recording();
  expect((times[Math.floor(samples.findLastIndex(Boolean) / 128)] ?? Number.NaN) - stoppedAt).toBeLessThan(100);

  await say(TEXT, 'chat');
  await say('Hello.', 'preview');
  await expect.poll(async () => names(await eventsOf('chat'))).toEqual(['SPEECH_START']);
  await room.run(() => veyraPhone.Sherpa.stopTts('preview'));
  expect(names(await eventsOf('chat'))).toEqual(['SPEECH_START']);
  await outcome('chat');
});

test('speech from microphone and file is recognised', async () => {
  await room.run(() =>
    veyraPhone.Sherpa.initStt(false, '/documents/app-data/voice-chat', '', '', '', '', 'cpu', 'en', 1, 60),
  );
  const texts = () => room.run(() => events.filter(({ event }) => event.startsWith('RECOG')).map((one) => one.payload));
  await room.run(() => veyraPhone.Sherpa.startRecognisingVoice());
  await expect.poll(texts).toEqual(['hello', 'hello world', 'hello world', 'hello']);
  await room.run(() => veyraPhone.Sherpa.stopRecognisingVoice());
  await expect.poll(texts).toHaveLength(5);
  await writeFile(join(app.dataFolder, 'roots/documents/talk.wav'), wavFile(tones([0, 1], [2000, 0.5], [0, 1])));
  await room.run(async () => {
    const done = new Promise<void>((resolve) => {
      veyraPhone.Sherpa.on('FILE_PROCESSING_COMPLETE', () => resolve());
    });
    await veyraPhone.Sherpa.startRecognisingAudioFile('/documents/talk.wav');
    await done;
  });
  expect((await texts()).slice(5)).toEqual(['world', 'world']);
});

test('a sound that is paused with the headphones has ended', async () => {
  const end = await room.run(async () => {
    let silenced = 0;
    const ignore = veyraPhone.player.on('silenced', () => silenced++);
    const { play } = HTMLMediaElement.prototype;
    HTMLMediaElement.prototype.play = function () {
      setTimeout(() => this.pause(), 100);
      return play.call(this);
    };
    const sound = await veyraPhone.player.load('sounds/ai_listening_ping.mp3');
    const how = await sound.play();
    HTMLMediaElement.prototype.play = play;
    sound.play();
    await sound.stop();
    await new Promise((resolve) => setTimeout(resolve, 100));
    ignore();
    return { how, silenced };
  });
  expect(end).toEqual({ how: 'stopped', silenced: 1 });
});

test('removed headphones are detected', async () => {
  const silenced = await room.run(async () => {
    const heard: string[] = [];
    let outputs: string[] = [];
    const { mediaDevices } = navigator;
    mediaDevices.enumerateDevices = async () =>
      ['default', ...outputs].map((deviceId) => {
        const groupId = deviceId === 'default' ? (outputs[0] as string) : deviceId;
        return { kind: 'audiooutput', deviceId, groupId } as MediaDeviceInfo;
      });
    const change = async (...now: string[]) => {
      outputs = now;
      mediaDevices.dispatchEvent(new Event('devicechange'));
      await new Promise((resolve) => setTimeout(resolve, 20));
    };
    await change('headphones', 'screen');
    veyraPhone.player.on('silenced', () => heard.push(outputs.join()));
    await change('headphones');
    await change('headphones', 'screen');
    await change('screen');
    return heard;
  });
  expect(silenced).toEqual(['screen']);
});

test('a replaced window stops its sound', async () => {
  const { page } = app;
  await say(TEXT.repeat(9), 'replaced');
  await expect.poll(async () => names(await eventsOf('replaced'))).toEqual(['SPEECH_START']);
  await app.openPage();
  await page.getByText('Veyra is open in another window').waitFor();
  await room.recording();
  const { samples } = await room.recording();
  expect(samples.some(Boolean)).toBe(false);
});
