import { beforeEach, expect, test, vi } from 'vitest';
import { Emitter, type Origin } from '../../../phone/ports/events.ts';
import { connectPhone, phone } from '../../../phone/ports/phone.ts';
import type { Sherpa, SherpaEvents } from '../../../phone/ports/Sherpa.ts';
import { Room } from '../../../tests/support/talk.ts';
import { device } from '../../../tests/support/testDevice.ts';
import { TTSType, type TTSVoice, VEYRA_VOICES } from '../../models/TTSVoices.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { silenceAll } from './audioFocus.ts';
import { TTSService } from './TTSService.ts';

/** A speaker that plays each text until the test ends it. */
class Loudspeaker extends Emitter<SherpaEvents> {
  loaded = '';
  readonly heard: string[] = [];
  private saying: Origin[] = [];

  async initTts(_folder: string, name: string): Promise<void> {
    this.loaded = name;
  }

  async generateVoice(text: string, _speaker: number, _speed: number, run = ''): Promise<void> {
    const origin = { run, side: 'speech' } as const;
    this.heard.push(`${this.loaded}: ${text}`);
    this.saying.push(origin);
    queueMicrotask(() => this.saying.includes(origin) && this.emit('SPEECH_START', undefined, origin));
  }

  async stopTts(run?: string): Promise<void> {
    const stopped = this.saying.filter((text) => text.run === run);
    this.saying = this.saying.filter((text) => text.run !== run);
    for (const text of stopped) this.emit('SPEECH_END', undefined, text);
  }

  async disposeTts(): Promise<void> {
    this.loaded = '';
  }

  /** Result of the first text. */
  async now(event: 'SPEECH_ENDING' | 'SPEECH_END' | 'SHERPA_ERROR'): Promise<void> {
    const [text] = event === 'SPEECH_ENDING' ? this.saying : this.saying.splice(0, 1);
    if (event === 'SHERPA_ERROR') this.emit(event, 'The loudspeaker is gone.', text);
    else this.emit(event, undefined, text);
    await new Promise((resolve) => setTimeout(resolve));
  }
}

const room = new Room();
let loudspeaker: Loudspeaker;
const alerts: string[] = [];

beforeEach(() => {
  loudspeaker = new Loudspeaker();
  alerts.length = 0;
  connectPhone({
    ...device.ports,
    speech: phone.speech,
    player: phone.player,
    alerts: { ...phone.alerts, show: async (title, message) => alerts.push(`${title}: ${message}`) },
    Sherpa: loudspeaker as unknown as Sherpa,
  });
});

const voice = (modelName: string): TTSVoice => ({
  type: TTSType.PIPER_HIGH,
  voiceId: 0,
  name: modelName,
  tags: [],
  modelName,
  modelDir: '/documents/voice',
});

async function open(name: string) {
  const service = await TTSService.createInstance(voice(name), false);
  const events: string[] = [];
  service.onSpeechStart(() => events.push('start'));
  service.onSpeechEnd(() => events.push('end'));
  service.onTtsQueueFinished(() => events.push('finished'));
  return { service, events };
}

test('waiting texts are spoken in pairs, and the next pair is prepared in time', async () => {
  const { service, events } = await open('a');
  for (const text of ['One.', '*Two.*', '🙂', 'Three.', 'Four.']) service.queueTTS(text);
  expect(loudspeaker.heard).toEqual(['a: One.']);
  await loudspeaker.now('SPEECH_ENDING');
  expect(loudspeaker.heard).toEqual(['a: One.', 'a: Two. Three.']);
  await loudspeaker.now('SPEECH_END');
  await loudspeaker.now('SPEECH_END');
  expect(loudspeaker.heard.slice(2)).toEqual(['a: Four.']);
  expect(service.isIdle).toBe(false);
  await loudspeaker.now('SPEECH_END');
  expect(service.isIdle).toBe(true);
  expect(events.filter((event) => event === 'finished')).toHaveLength(1);
  expect(events.filter((event) => event === 'end')).toHaveLength(3);
});

test("a preview doesn't interrupt the speech of a chat", async () => {
  const chat = await open('a');
  chat.service.queueTTS('A long story.');
  const preview = await open('b');
  preview.service.generate('Hello.');
  await preview.service.dispose();
  expect(preview.events).toEqual(['end']);
  expect(chat.events).toEqual(['start']);
  await loudspeaker.now('SPEECH_END');
  chat.service.queueTTS('And on.');
  expect(loudspeaker.heard).toEqual(['a: A long story.', 'b: Hello.', 'a: And on.']);
  await chat.service.dispose();
  expect(loudspeaker.loaded).toBe('');
});

test('what is to be spoken while the app is locked is heard afterwards, also by a new voice', async () => {
  const { service } = await open('a');
  const unlock = silenceAll();
  const other = await open('b');
  service.queueTTS('My secret.');
  other.service.queueTTS('Our secret.');
  expect(loudspeaker.heard).toEqual([]);
  unlock();
  expect(loudspeaker.heard).toEqual(['a: My secret.', 'b: Our secret.']);
});

test('after a stop, the next text is spoken normally', async () => {
  const { service, events } = await open('a');
  service.queueTTS('Stopped.');
  service.queueTTS('Never begun.');
  service.stopAndClearQueue();
  service.queueTTS('Next.');
  await loudspeaker.now('SPEECH_ENDING');
  expect(events).toEqual(['end', 'start']);
  await loudspeaker.now('SPEECH_END');
  expect(events).toEqual(['end', 'start', 'finished', 'end']);
  expect(loudspeaker.heard).toEqual(['a: Stopped.', 'a: Next.']);
});

test('a text that fails counts as finished, and the error is shown once', async () => {
  const { service, events } = await open('a');
  service.queueTTS('One.');
  service.queueTTS('Two.');
  await loudspeaker.now('SHERPA_ERROR');
  await loudspeaker.now('SHERPA_ERROR');
  expect(events.filter((event) => event !== 'start')).toEqual(['end', 'finished', 'end']);
  expect(alerts).toEqual(['TTS Error: The loudspeaker is gone.']);
});

test('voices of the device use its own queue', async () => {
  room.heard.length = 0;
  const service = await TTSService.createInstance(undefined, false);
  const finished = new Promise<void>((resolve) => service.onTtsQueueFinished(resolve));
  for (const text of ['One.', 'Two.', 'Three.']) service.queueTTS(text);
  await finished;
  expect(room.heard).toEqual(['One.', 'Two. Three.']);
});

test("creating a voice fails if its model can't be loaded", async () => {
  vi.spyOn(loudspeaker, 'initTts').mockRejectedValueOnce(new Error('model.onnx does not exist'));
  await expect(open('a')).rejects.toThrow('model.onnx does not exist');
  await expect(open('a')).resolves.toBeDefined();
  await expect(TTSService.createInstance({ ...voice('a'), modelDir: undefined }, false)).rejects.toThrow(
    'Model directory is not defined for voice 0',
  );
  await expect(TTSService.createInstance(undefined, true)).rejects.toThrow('requires you to login first');
});

test('voices are found by their ids', async () => {
  await UserSettingsService.saveEnabledApps(['VITSTextToSpeechScreen', 'KokoroTextToSpeechScreen']);
  const { parseVoiceId, getVoiceId } = TTSService;
  expect(await parseVoiceId(2)).toBe(VEYRA_VOICES[2]);
  expect(await parseVoiceId('12abc')).toBe(VEYRA_VOICES[12]);
  expect(await parseVoiceId(getVoiceId(VEYRA_VOICES[137] as TTSVoice))).toBe(VEYRA_VOICES[137]);
  // Their mini-apps aren't installed.
  for (const id of ['109', 'eleven-labs-rachel']) expect(await parseVoiceId(id)).toBeUndefined();
  await UserSettingsService.saveEnabledApps([]);
  expect(await parseVoiceId('137')).toBeUndefined();
  expect(await parseVoiceId(null)).toBeUndefined();
  expect(alerts).toEqual([]);
  for (const id of ['147', 'abc', 'native-gone']) expect(await parseVoiceId(id)).toBeUndefined();
  expect(alerts).toEqual([
    'Warning: Voice 147 is not valid. Using Android/iOS voice.',
    'Warning: Voice abc is not valid. Using default Android/iOS voice.',
    'Warning: Voice native-gone is not found any more. Using Android/iOS voice.',
  ]);
});
