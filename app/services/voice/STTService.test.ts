import { beforeEach, expect, test, vi } from 'vitest';
import { Emitter } from '../../../phone/ports/events.ts';
import { connectPhone, phone } from '../../../phone/ports/phone.ts';
import type { Sherpa, SherpaEvents } from '../../../phone/ports/Sherpa.ts';
import { below, installAppData, voiceChatData } from '../../../tests/support/speechModels.ts';
import { Room } from '../../../tests/support/talk.ts';
import { device } from '../../../tests/support/testDevice.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { requestAudioFocus, silenceAll } from './audioFocus.ts';
import { listensAtOnce, STTService } from './STTService.ts';

const room = new Room();
const alerts: string[] = [];
/** Replaces the part of the recogniser in the page, without a microphone. The models are real. */
const sherpa = Object.assign(new Emitter<SherpaEvents>(), {
  initStt: (...settings: Parameters<Sherpa['initStt']>) => device.ports.Sherpa?.initStt(...settings),
  disposeStt: () => device.ports.Sherpa?.disposeStt(),
  startRecognisingVoice: async () => {},
  stopRecognisingVoice: async () => {},
});
connectPhone({
  ...device.ports,
  recogniser: phone.recogniser,
  player: phone.player,
  VeyraNativeUtils: phone.VeyraNativeUtils,
  alerts: { ...phone.alerts, show: async (title, message) => alerts.push(`${title}: ${message}`) },
  Sherpa: sherpa as unknown as Sherpa,
});

beforeEach(async () => {
  alerts.length = 0;
  await (await STTService.getInstance('en').catch(() => undefined))?.dispose();
  await UserSettingsService.saveEnabledApps([]);
});

test("the device's recogniser is restarted until it has recognised something, or fails permanently", async () => {
  const start = vi.spyOn(phone.recogniser, 'start');
  const service = await STTService.getInstance('pt');
  const heard: string[] = [];
  service.onRecognisedSpeech((text) => heard.push(text));
  await service.startRecognisingVoice();
  room.fail('Nothing was heard.', 7);
  await vi.waitFor(() => expect(room.isListening).toBe(true));
  room.say('Olá');
  expect(heard).toEqual(['Olá']);
  room.fail('Nothing was heard.', 7);
  await service.startRecognisingVoice();
  room.fail('No microphone was found.');
  await service.startRecognisingVoice();
  room.say('Sim');
  expect(heard).toEqual(['Olá', 'Sim']);
  expect(start.mock.calls).toEqual([['pt'], ['pt'], ['pt'], ['pt']]);
  expect(alerts).toEqual(['STT Error: No microphone was found.']);
});

test('what is said leaves the computer only after the user has agreed, once', async () => {
  room.isPrivate = false;
  const ask = vi.spyOn(phone.alerts, 'show').mockResolvedValueOnce(0).mockResolvedValueOnce(1);
  const service = await STTService.getInstance('en');
  const onFailure = vi.fn();
  service.onFailure(onFailure);
  expect(await listensAtOnce('en')).toBe(false);
  await service.startRecognisingVoice();
  expect([room.isListening, onFailure.mock.calls.length, await listensAtOnce('en')]).toEqual([false, 1, false]);
  await service.startRecognisingVoice();
  expect([room.isListening, await listensAtOnce('en')]).toEqual([true, true]);
  await service.startRecognisingVoice();
  expect(ask).toHaveBeenCalledTimes(2);
  expect(ask.mock.lastCall?.[1]).toMatch(/sent to your browser's maker/);
  ask.mockRestore();
  room.isPrivate = true;
});

test('a question that is answered after the button was released starts nothing', async () => {
  room.isPrivate = false;
  await UserSettingsService.removeSetting(UserSettingKey.SENDS_SPEECH_TO_BROWSER_MAKER);
  let answer = (_button: number) => {};
  const ask = vi.spyOn(phone.alerts, 'show').mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  const service = await STTService.getInstance('en');
  const starting = service.startRecognisingVoice();
  await vi.waitFor(() => expect(ask).toHaveBeenCalled());
  await service.stopRecognisingVoice();
  answer(1);
  await starting;
  expect(room.isListening).toBe(false);
  ask.mockRestore();
  room.isPrivate = true;
});

test('all users share one recogniser; it is opened again if it is started after `dispose`', async () => {
  const [chat, overlay] = await Promise.all([STTService.getInstance('en'), STTService.getInstance('de')]);
  expect(overlay).toBe(chat);
  const heard: string[] = [];
  chat.onRecognisedSpeech((text) => heard.push(text));
  const disposal = overlay.dispose();
  const translator = await STTService.getInstance('de');
  expect(translator).not.toBe(chat);
  await disposal;
  await chat.startRecognisingVoice();
  room.say('Hello');
  expect(heard).toEqual(['Hello']);
  expect(await STTService.getInstance('en')).toBe(chat);
});

test('the recogniser is opened again when the audio focus returns', async () => {
  const chat = await STTService.getInstance('en');
  const releaseFocus = requestAudioFocus();
  const overlay = await STTService.getInstance('en');
  expect(overlay).not.toBe(chat);
  await overlay.dispose();
  const opened = vi.spyOn(phone.recogniser, 'on');
  releaseFocus();
  await vi.waitFor(() => expect(opened).toHaveBeenCalled());
  expect(await STTService.getInstance('en')).toBe(chat);
  // An unused recogniser isn't opened again.
  await chat.dispose();
  opened.mockClear();
  requestAudioFocus()();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(opened).not.toHaveBeenCalled();
});

test('what would listen while the app is locked begins when it is unlocked', async () => {
  const unlock = silenceAll();
  const chat = await STTService.getInstance('en');
  const heard: string[] = [];
  chat.onRecognisedSpeech((text) => heard.push(text));
  await chat.startRecognisingVoice();
  expect(room.isListening).toBe(false);
  unlock();
  await vi.waitFor(() => expect(room.isListening).toBe(true));
  room.say('It is me');
  expect(heard).toEqual(['It is me']);
});

test('on the device: shows what is missing, and works after it was installed', async () => {
  await UserSettingsService.saveEnabledApps(['VoiceChatAppScreen']);
  await expect(STTService.getInstance('en')).rejects.toThrow('The Voice Chat mini-app has been updated!');
  await installAppData(device.context.config.dataFolder, below('voice-chat', voiceChatData()));
  await UserSettingsService.saveSetting(UserSettingKey.VOICE_CHAT_STT_MODEL, 'whisper-tiny');
  await expect(STTService.getInstance('en')).rejects.toThrow('STT model files not found for whisper-tiny.');
  await UserSettingsService.removeSetting(UserSettingKey.VOICE_CHAT_STT_MODEL);

  const service = await STTService.getInstance('en');
  const heard: string[] = [];
  service.onRecognisedSpeech((text) => heard.push(text));
  await service.startRecognisingVoice();
  sherpa.emit('SHERPA_ERROR', 'The loudspeaker is gone.', { run: 'chat', side: 'speech' });
  sherpa.emit('RECOGNISED_PARTIAL_SPEECH', 'Hel');
  expect(service.isPartialSpeechRecognised()).toBe(true);
  sherpa.emit('RECOGNISED_SPEECH', 'Hello');
  expect(service.isPartialSpeechRecognised()).toBe(false);
  expect([heard, alerts]).toEqual([['Hello'], []]);
  // It is still listening, so its users must be notified when it ends.
  const ended = vi.fn();
  service.onFailure(ended);
  await service.dispose();
  expect(ended).toHaveBeenCalledOnce();
});
