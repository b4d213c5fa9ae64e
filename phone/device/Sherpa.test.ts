/*
 * Runs speech output and recognition through the device's Sherpa port, including what happens when
 * the model processes are killed. The tests share one device, and a loaded voice or recogniser
 * stays in use for later calls, so each test first loads what it needs. Sounds and texts arrive as
 * async streams, which piecesOf and textsOf collect into arrays that can be compared.
 */
import { cp, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import {
  below,
  ESPEAK_DATA,
  installAppData,
  kokoroVoice,
  piperVoice,
  tones,
  VOICE_RATE,
  voiceChatData,
  wavFile,
} from '../../tests/support/speechModels.ts';
import { device } from '../../tests/support/testDevice.ts';
import type { PcmSound, RecognisedText, SherpaPageSide } from '../ports/Sherpa.ts';

const sherpa = device.ports.Sherpa as unknown as SherpaPageSide;
const { dataFolder } = device.context.config;
const { modelProcesses } = device.context;
const VOICE = '/documents/app-data/voice';
/**
 * Its controller isn't kept, so nothing can abort this signal.
 */
const never = new AbortController().signal;

const useVoice = (name = 'test.onnx') => sherpa.initTts(VOICE, name, `${VOICE}/espeak-ng-data`, 'cpu');
const listen = (isTwice: boolean, language = 'en') =>
  sherpa.initStt(
    isTwice,
    '/documents/app-data/voice-chat',
    ...(['encoder.int8.onnx', 'decoder.int8.onnx', 'tokens.txt'].map(
      (name) => `sherpa-onnx-whisper-tiny.en/tiny.en-${name}`,
    ) as [string, string, string]),
    '',
    'cpu',
    language,
    1,
    60,
  );

beforeAll(async () => {
  await installAppData(dataFolder, {
    ...below('voice', piperVoice('test.onnx')),
    ...below('kokoro', kokoroVoice()),
    ...below('voice-chat', voiceChatData()),
  });
  // The Kokoro test passes this same folder, so one copy serves both voices.
  await cp(ESPEAK_DATA, join(dataFolder, 'roots', VOICE, 'espeak-ng-data'), { recursive: true });
});

async function piecesOf({ pieces }: PcmSound): Promise<Int16Array[]> {
  const all: Int16Array[] = [];
  for await (const piece of pieces) all.push(piece);
  return all;
}

async function textsOf(texts: AsyncIterable<RecognisedText>): Promise<string[]> {
  const all: string[] = [];
  // A "|" marks a final text, so the expected lists show where an utterance ends.
  for await (const { text, isFinal } of texts) all.push(isFinal ? `${text}|` : text);
  return all;
}

async function* frames(sound: Int16Array) {
  // 640 samples are 40 ms at 16 kHz. The last piece may be shorter, as subarray stops at the end
  // of the sound.
  for (let at = 0; at < sound.length; at += 640) yield sound.subarray(at, at + 640);
}

test('a text comes sentence by sentence, and a stop ends it early', async () => {
  expect(await useVoice()).toBe(VOICE_RATE);
  const whole = await piecesOf(await sherpa.speak('One comes first. Then two. Now three.', 0, 1, never));
  expect(whole).toHaveLength(3);
  const stopping = new AbortController();
  const { pieces } = await sherpa.speak('A text. '.repeat(2000), 0, 1, stopping.signal);
  let count = 0;
  // The stream must end without an error after the abort. A third piece would make the count 3.
  for await (const _ of pieces) if (++count === 2) stopping.abort();
  expect(count).toBe(2);
  // The next text doesn't wait for the rest of it.
  expect(await piecesOf(await sherpa.speak('Again.', 0, 1, never))).toHaveLength(1);
});

test('a voice that dies costs one text', async () => {
  await useVoice();
  const { pieces } = await sherpa.speak('A text. '.repeat(2000), 0, 1, never);
  // Reading starts before the kill, so that the process dies while the text is still being spoken.
  // piecesOf ignores the rate.
  const read = piecesOf({ rate: 0, pieces });
  for (const id of modelProcesses) process.kill(id, 'SIGKILL');
  await expect(read).rejects.toThrow('stopped unexpectedly');
  // No initTts call comes before this, so the voice has to come back by itself.
  expect(await piecesOf(await sherpa.speak('Again.', 0, 1, never))).toHaveLength(1);
});

test('a voice of the Kokoro family has several speakers', async () => {
  await sherpa.initTts('/documents/app-data/kokoro', 'model.onnx', `${VOICE}/espeak-ng-data`, 'cpu');
  const crossings = async (speaker: number) => {
    const [sound = new Int16Array()] = await piecesOf(await sherpa.speak('Hello.', speaker, 1, never));
    // Counts upward zero crossings, one per wave. Twice as many in a sound of the same length mean
    // twice the pitch.
    return sound.filter((sample, at) => sample >= 0 && (sound[at - 1] ?? 0) < 0).length;
  };
  expect((await crossings(1)) / (await crossings(0))).toBeCloseTo(2, 1);
});

test('a damaged or missing voice says which', async () => {
  await writeFile(join(dataFolder, 'roots', VOICE, 'broken.onnx'), 'no model');
  await expect(useVoice('broken.onnx')).rejects.toThrow('broken.onnx is damaged');
  await expect(useVoice('none.onnx')).rejects.toThrow('none.onnx does not exist');
});

/**
 * Pairs of hertz and seconds, where 0 hertz is silence. The 500 Hz tone is understood as "hello",
 * the 2000 Hz tone as "world". The pause of 0.3 s stays within an utterance, the one of 2 s ends
 * it, and the last tone is cut off by the end of the sound.
 */
const SAID = tones([0, 1], [500, 0.5], [0, 0.3], [2000, 0.5], [0, 2], [500, 0.5]);

test('understands while one speaks; what is cut short still comes', async () => {
  await listen(false);
  const texts = await sherpa.recognise({ rate: 16000, pieces: frames(SAID) });
  expect(await textsOf(texts)).toEqual(['hello', 'hello world', 'hello world|', 'hello', 'hello|']);
});

test('the second pass has the last word, if it has one', async () => {
  await listen(true);
  const texts = await sherpa.recognise({ rate: 16000, pieces: frames(tones([0, 1], [2000, 0.5], [0, 2])) });
  expect(await textsOf(texts)).toEqual(['world', 'World.|']);
});

test('a recogniser that dies keeps what it had understood', async () => {
  await listen(false);
  async function* sound() {
    // 1.8 s is the end of the short pause: "hello" has been heard, but its utterance is still open
    // when the process dies.
    yield* frames(SAID.subarray(0, 1.8 * 16000));
    for (const id of modelProcesses) process.kill(id, 'SIGKILL');
    yield* frames(SAID.subarray(1.8 * 16000));
  }
  const texts = await textsOf(await sherpa.recognise({ rate: 16000, pieces: sound() }));
  expect(texts.slice(0, 2)).toEqual(['hello', 'hello|']);
  // Only the first and last two texts are compared, so what becomes of the "world" tone right
  // after the kill is left open.
  expect(texts.slice(-2)).toEqual(['hello', 'hello|']);
});

test('files: only WAV with one channel, 16 kHz and 16 bit', async () => {
  await listen(false);
  const read = async (content: Uint8Array) => {
    await device.ports.files?.writeBytes('/documents/talk.wav', content);
    return textsOf(await sherpa.recogniseFile('/documents/talk.wav', never));
  };
  // Interim texts and the order don't matter here, only that both final texts are among the
  // results.
  expect(await read(wavFile(SAID))).toEqual(expect.arrayContaining(['hello world|', 'hello|']));
  await expect(read(wavFile(SAID, { channels: 2 }))).rejects.toThrow('2 channels');
  await expect(read(wavFile(SAID, { rate: 44100, bits: 24 }))).rejects.toThrow('44.1 kHz and 24 bit');
  await expect(read(Buffer.from('ID3 some music'))).rejects.toThrow('not a WAV file');
});
