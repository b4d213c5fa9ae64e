import { expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import {
  alerts,
  asked,
  newChat,
  open,
  replied,
  say,
  server,
  stored,
  texts,
  until,
} from '../../../../tests/support/chats.ts';
import { standIn } from '../../../../tests/support/standIn.ts';
import { Room } from '../../../../tests/support/talk.ts';
import { setInterfaceLanguage } from '../../../i18n/translation.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import type { ChatAgents, Translator } from '../../subsystems.ts';
import { whisperLanguage } from '../../voice/listening/SherpaRecogniser.ts';
import { STTService } from '../../voice/STTService.ts';
import { TTSService } from '../../voice/TTSService.ts';
import type { ChatSession } from '../session/ChatSession.ts';
import { takeSnapshot } from '../session/chatSnapshot.ts';

const room = new Room();

const voiceOf = (session: ChatSession) => session.store.getState().voice;
const listens = (session: ChatSession) => until(session, ({ voice }) => voice.isListening);
const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

async function openTalk(): Promise<ChatSession> {
  const session = await open(await newChat());
  room.heard.length = 0;
  await session.talk((voice) => voice.startVoiceChat());
  await listens(session);
  return session;
}

test('who refuses to be heard is back in the written chat', async () => {
  room.isPrivate = false;
  const session = await open(await newChat());
  alerts.mockResolvedValueOnce(0);
  await session.talk((voice) => voice.startVoiceChat());
  await until(session, ({ voice }) => !voice.isOn);
  expect(session.store.getState().voice).toMatchObject({ isPaused: false, isListening: false, status: null });
  expect([room.isListening, alerts.mock.calls.length]).toEqual([false, 1]);
  room.isPrivate = true;
});

test('voice chat continues by itself, and doesn’t change typed text', async () => {
  const session = await open(await newChat());
  session.setInput('Half a thought');
  room.heard.length = 0;
  await session.talk((voice) => voice.startVoiceChat());
  for (const words of ['One', 'Two', 'Three']) {
    await listens(session);
    expect(room.say(words)).toBe(true);
    await until(session, ({ entries }) => entries[0]?.message === `You said: ${words}`);
  }
  await listens(session);
  expect(texts(session).filter((_, index) => index % 2 === 0)).toEqual(['One', 'Two', 'Three']);
  expect(room.heard).toEqual(['You said One', 'You said Two', 'You said Three']);
  expect(session.store.getState().inputText).toBe('Half a thought');
});

test('speech can be started again after its settings could not be read', async () => {
  const session = await open(await newChat());
  vi.spyOn(UserSettingsService, 'getMultipleSettings').mockRejectedValueOnce(new Error("Veyra isn't running."));
  await session.talk((voice) => voice.toggleTTSMode());
  expect([alerts.mock.calls.length, voiceOf(session).speaksResponses]).toEqual([1, false]);
  await session.talk((voice) => voice.toggleTTSMode());
  expect([alerts.mock.calls.length, voiceOf(session).speaksResponses]).toEqual([1, true]);
});

test('a chat that is closed while its voice is being created stays silent', async () => {
  const session = await open(await newChat());
  const createVoice = vi.spyOn(TTSService, 'createInstance');
  const starting = session.talk((voice) => voice.toggleTTSMode());
  await session.close();
  await starting;
  await wait(50);
  expect(createVoice).not.toHaveBeenCalled();
});

test('Veyra Cloud speaks only as long as it also answers', async () => {
  vi.spyOn(phone.signIn, 'hasValidCredentials').mockResolvedValue(true);
  const session = await open(await newChat());
  const { inferenceSettings } = session.store.getState();
  const createVoice = vi.spyOn(TTSService, 'createInstance');
  session.store.setState({ inferenceSettings: { ...inferenceSettings, type: 'veyra-cloud' } });
  await session.talk((voice) => voice.toggleTTSMode());
  await session.selectInferenceSettings(inferenceSettings);
  room.heard.length = 0;
  await say(session, 'Secret');
  await vi.waitFor(() => expect(room.heard).toEqual(['You said Secret']));
  expect(createVoice.mock.calls.map(([, prefersCloud]) => prefersCloud)).toEqual([true, false]);
});

test('after a reload voice chat and spoken replies continue', async () => {
  const params = await newChat();
  const first = await open(params);
  await first.talk((voice) => voice.toggleTTSMode());
  const speaking = takeSnapshot(first.store.getState());
  await first.talk((voice) => voice.startVoiceChat());
  await listens(first);
  const talking = takeSnapshot(first.store.getState());
  await first.close();

  room.heard.length = 0;
  const second = await open(params, { snapshot: talking });
  await listens(second);
  room.say('One');
  await until(second, ({ entries }) => entries[0]?.message === 'You said: One');
  await second.close();
  const third = await open(params, { snapshot: speaking });
  await say(third, 'Two');
  await vi.waitFor(() => expect(room.heard).toEqual(['You said One', 'You said Two']));
  expect(voiceOf(third)).toMatchObject({ isOn: false, isListening: false, speaksResponses: true });
});

test('whole sentences are spoken while the rest is being written; reasoning and requests are not', async () => {
  await UserSettingsService.saveSetting(UserSettingKey.VOICE_CHAT_TTS_MIN_CHARS, 0);
  const session = await openTalk();
  const pieces = ['First. ', 'Then ', 'a long ', 'rest ', '<status>{"mood": "calm"}</status>'];
  server.willAnswer({ reasoning: ['A plan.'], pieces, pauseMs: 150 });
  room.say('Hello');
  await vi.waitFor(() => expect(room.heard).toEqual(['First.']));
  expect(session.store.getState().phase).toBe('replying');
  await listens(session);
  expect(room.heard).toEqual(['First.', 'Then a long rest']);
  await UserSettingsService.removeSetting(UserSettingKey.VOICE_CHAT_TTS_MIN_CHARS);
});

test('a reply without any word doesn’t stop the voice chat', async () => {
  const session = await openTalk();
  server.willAnswer('🙂 …');
  room.say('Hello');
  await replied(session);
  await listens(session);
  expect(room.heard).toEqual([]);
});

test('a pause stops speech, reply and listening until the user resumes', async () => {
  const session = await openTalk();
  server.willAnswer({
    pieces: Array.from({ length: 100 }, (_, index) => `Sentence number ${index} is here. `),
    pauseMs: 30,
  });
  room.say('Talk');
  await vi.waitFor(() => expect(room.heard).not.toEqual([]));
  await session.talk((voice) => voice.pauseVoiceChatMode());
  const { length } = room.heard;
  await replied(session);
  await wait(1300);
  expect([room.heard.length, room.isListening, voiceOf(session).status]).toEqual([length, false, 'Voice chat paused']);
  await session.talk((voice) => voice.resumeVoiceChatMode());
  await listens(session);
  room.say('Again');
  await until(session, ({ entries }) => entries[0]?.message === 'You said: Again');
  expect(texts(session)).toHaveLength(4);
});

test('unplugged headphones pause the voice chat', async () => {
  await UserSettingsService.saveSetting(UserSettingKey.VOICE_CHAT_TTS_MIN_CHARS, 0);
  const session = await openTalk();
  room.pullOutHeadphones();
  expect(voiceOf(session).isPaused).toBe(false);
  room.textMs = 200;
  server.willAnswer('One. Two. Three. Four.');
  room.say('Talk');
  await vi.waitFor(() => expect(room.heard).toEqual(['One.']));
  room.pullOutHeadphones();
  await wait(600);
  expect([room.heard, voiceOf(session).status]).toEqual([['One.'], 'Voice chat paused']);
  await session.talk((voice) => voice.resumeVoiceChatMode());
  await listens(session);
  room.textMs = 20;
  await UserSettingsService.removeSetting(UserSettingKey.VOICE_CHAT_TTS_MIN_CHARS);
});

test('a pause drops the sentence that was being recognised, and all scheduled steps', async () => {
  const session = await openTalk();
  await session.talk((voice) => voice.pauseVoiceChatMode());
  room.isListening = true;
  room.say('Half a sen');
  await session.talk((voice) => voice.resumeVoiceChatMode());
  await listens(session);
  room.say('Hello');
  await replied(session);
  // The next turn would begin a second after the last word.
  await vi.waitFor(() => expect(room.heard).toHaveLength(1));
  await session.talk((voice) => voice.stopVoiceChatMode());
  await wait(1300);
  expect(room.isListening).toBe(false);
  expect(voiceOf(session)).toMatchObject({ isOn: false, isPaused: false, status: null });
  expect(texts(session)).toEqual(['Hello', 'You said: Hello']);
});

test('with push to talk all words until the release are one message', async () => {
  const session = await open(await newChat());
  await session.talk((voice) => voice.togglePushToTalkMode());
  await session.talk((voice) => voice.holdToSpeak());
  await listens(session);
  room.say('One');
  await vi.waitFor(() => expect(room.isListening).toBe(true));
  room.say('[noise]');
  room.isListening = true;
  room.say('two');
  await session.talk((voice) => voice.onStopHoldToContinueSpeaking());
  await until(session, ({ entries }) => entries.length === 2);
  expect(texts(session)[0]).toBe('One two');

  await session.talk((voice) => voice.holdToSpeak());
  await listens(session);
  await session.talk((voice) => voice.onStopHoldToContinueSpeaking());
  expect(room.isListening).toBe(false);
  await until(session, ({ voice }) => !voice.isListening && voice.status === null);
  expect(texts(session)).toHaveLength(2);

  // A talk in between leaves it its recogniser: the first word would be lost while another is made.
  await session.talk((voice) => voice.startVoiceChat());
  await listens(session);
  const makeAnother = vi.spyOn(STTService, 'getInstance');
  await session.talk((voice) => voice.stopVoiceChatMode());
  await session.talk((voice) => voice.holdToSpeak());
  await listens(session);
  expect(makeAnother).not.toHaveBeenCalled();
});

test('the character speaks after a silence, which is neither shown nor stored', async () => {
  await UserSettingsService.saveSetting(UserSettingKey.VOICE_CHAT_IDLE_TIMEOUT, 0.5);
  const params = await newChat();
  const session = await open(params);
  await say(session, 'Hello');
  await session.talk((voice) => voice.startVoiceChat());
  server.willAnswer('Are you there?');
  room.heard.length = 0;
  await vi.waitFor(() => expect(room.heard).toEqual(['Are you there?']));
  expect(asked().at(-1)).toContain('<silence 1>');
  await session.talk((voice) => voice.stopVoiceChatMode());
  await replied(session);
  expect(texts(session)).toEqual(['Hello', 'You said: Hello']);
  // Another version is one of the reply on show, not of what was only heard.
  await session.regenerate();
  await replied(session);
  expect(asked()).toEqual(['Hello']);
  await wait(1000);
  expect(await stored(params)).toHaveLength(2);
  await UserSettingsService.removeSetting(UserSettingKey.VOICE_CHAT_IDLE_TIMEOUT);
});

test('who speaks a language that the interface lacks is understood and answered in it', async () => {
  setInterfaceLanguage('nl');
  const session = await openTalk();
  room.say('Hallo');
  await vi.waitFor(() => expect(room.heard).toHaveLength(1));
  expect([room.listensFor, room.speaksWith, whisperLanguage(null), whisperLanguage('fr')]).toEqual([
    'nl-NL',
    'nl',
    'nl',
    'fr',
  ]);
  setInterfaceLanguage('en');
  await session.close();
});

test('the answer after the tool of a line that breaks the silence is only spoken, too', async () => {
  const agents: ChatAgents = {
    getSystemPrompt: () => '',
    getGrammar: () => null,
    run: async (text) => (text.startsWith('I look') ? [{ output: 'Rain.', agent: 'Weather' }] : []) as never,
    dispose() {},
  };
  standIn({ AgentsService: { createInstance: async () => agents } });
  vi.spyOn(UserSettingsService, 'getEnabledApps').mockResolvedValue(['AgentsAppScreen']);
  const params = await newChat();
  const session = await open(params);
  await session.talk((voice) => voice.toggleTTSMode());
  server.willAnswer('I look outside.', 'It rains.');
  room.heard.length = 0;
  await session.breakSilence('<silence>');
  await vi.waitFor(() => expect(room.heard).toEqual(['I look outside.', 'It rains.']));
  await replied(session);
  expect([texts(session), await stored(params)]).toEqual([[], []]);
});

test('the last sentence of a translated reply is spoken once, when all is translated', async () => {
  vi.spyOn(UserSettingsService, 'getEnabledApps').mockResolvedValue(['TranslatorAppScreen']);
  const languages = { fromLang: 'de', modelLang: 'en', toLang: 'de' };
  await UserSettingsService.saveSetting(UserSettingKey.TRANSLATE_LLM_SETTINGS, languages);
  let latest = '';
  let done = 0;
  const translator: Translator = {
    translate: async (text) => text,
    async translateNext(text, onResult, onSentence) {
      latest = text;
      await wait(100);
      if (text !== latest) {
        await wait(300);
        return;
      }
      const sentences = text.split(/(?<=\.) /);
      for (const sentence of sentences.slice(done, -1)) onSentence(`de ${sentence}`, true);
      done = sentences.length - 1;
      onSentence(`de ${sentences.at(-1)}`, false);
      onResult(`de ${text}`, text);
    },
    dispose: async () => {},
  };
  standIn({ OpusMTService: { createInstance: async () => translator } });
  const session = await openTalk();
  server.willAnswer({ reasoning: ['A plan. '], pieces: ['One. ', 'Two. ', 'Three'], pauseMs: 20 });
  room.say('Hallo');
  await until(session, ({ entries }) => entries[0]?.isTranslating === true);
  await listens(session);
  expect(session.store.getState().entries[0]?.isTranslating).toBe(false);
  expect(room.heard).toEqual(['de One.', 'de Two.', 'de Three']);
  expect([room.listensFor, room.speaksWith]).toEqual(['de-DE', 'de']);
  expect(session.store.getState().entries[0]?.displayMsg).toBe('<think>A plan. </think>de One. Two. Three');
  await UserSettingsService.removeSetting(UserSettingKey.TRANSLATE_LLM_SETTINGS);
});

test('old speech stops when the user speaks, plays or reads something else', async () => {
  await UserSettingsService.saveSetting(UserSettingKey.VOICE_CHAT_TTS_MIN_CHARS, 0);
  const session = await open(await newChat());
  await session.talk((voice) => voice.toggleTTSMode());
  room.heard.length = 0;
  room.textMs = 300;
  const hears = (text: string) => vi.waitFor(() => expect(room.heard.at(-1)).toBe(text));
  server.willAnswer('One. Two. Three. Four.', 'New. Second. Third. Last.');
  await say(session, 'Talk');
  await hears('One.');
  await session.regenerate();
  await hears('New.');
  await say(session, 'Typed');
  await hears('You said Typed');
  await session.talk((voice) => voice.speak('Read. This. To. Me.'));
  await hears('Read.');
  await session.talk((voice) => voice.startVoiceChat());
  await listens(session);
  await session.talk((voice) => voice.speak('Again.'));
  expect(room.isListening).toBe(false);
  await hears('Again.');
  await listens(session);
  expect(room.heard).toEqual(['One.', 'New.', 'You said Typed', 'Read.', 'Again.']);
  room.textMs = 20;
  await UserSettingsService.removeSetting(UserSettingKey.VOICE_CHAT_TTS_MIN_CHARS);
});

test('no letter is lost around what is not spoken', async () => {
  await UserSettingsService.saveSetting(UserSettingKey.VOICE_CHAT_TTS_MIN_CHARS, 0);
  const session = await open(await newChat());
  await session.talk((voice) => voice.toggleTTSMode());
  room.heard.length = 0;
  server.willAnswer({ pieces: ['\n\n', 'Hello. ', '<status>{"mood": "calm"}</status>', 'Bye now.'], pauseMs: 20 });
  await say(session, 'Talk');
  await vi.waitFor(() => expect(room.heard).toEqual(['Hello.', 'Bye now.']));
  await UserSettingsService.removeSetting(UserSettingKey.VOICE_CHAT_TTS_MIN_CHARS);
});

test('a message that consists of actions only is spoken on request, also if actions are left out', async () => {
  await UserSettingsService.saveSetting(UserSettingKey.VOICE_CHAT_REMOVE_ASTERISK_CONTENT, true);
  const session = await open(await newChat());
  room.heard.length = 0;
  await session.talk((voice) => voice.speak('*She nods.*'));
  await vi.waitFor(() => expect(room.heard).toHaveLength(1));
  await session.talk((voice) => voice.speak('*She nods.* Yes.'));
  await vi.waitFor(() => expect(room.heard).toEqual(['She nods.', 'Yes.']));
  await UserSettingsService.removeSetting(UserSettingKey.VOICE_CHAT_REMOVE_ASTERISK_CONTENT);
});

test('voice chat continues after noise, silence and changed settings', async () => {
  const session = await openTalk();
  const pause = () => expect(voiceOf(session).isListening).toBe(false);
  room.say('[music]');
  await vi.waitFor(() => expect(room.isListening).toBe(true));
  // The browser's recogniser ends without a result.
  await session.talk((voice) => voice.holdToSpeak());
  room.begin('Hel');
  await session.talk((voice) => voice.onStopHoldToContinueSpeaking());
  await wait(1100);
  expect(voiceOf(session).status).toBe('Processing...');
  room.fail('Nothing was heard.', 7);
  await until(session, ({ voice }) => voice.status === 'Listening...');

  room.textMs = 3000;
  await session.talk((voice) => voice.toggleTTSMode());
  room.say('Hello');
  await vi.waitFor(() => expect(room.heard).toHaveLength(1));
  pause();
  await session.talk((voice) => voice.toggleTTSMode());
  await listens(session);
  await session.talk((voice) => voice.togglePushToTalkMode());
  await session.talk((voice) => voice.togglePushToTalkMode());
  pause();
  await listens(session);
  room.textMs = 20;
});

test('voice chat that is stopped while the recogniser is being created releases it', async () => {
  const session = await open(await newChat());
  const make = STTService.getInstance;
  let finish = () => {};
  const made = new Promise<void>((resolve) => {
    finish = resolve;
  });
  vi.spyOn(STTService, 'getInstance').mockImplementationOnce(async (language) => {
    await made;
    return make.call(STTService, language);
  });
  await session.talk((voice) => voice.startVoiceChat());
  await until(session, ({ voice }) => voice.status === 'Initialising speech-to-text...');
  const stopped = session.talk((voice) => voice.stopVoiceChatMode());
  await until(session, ({ voice }) => !voice.isOn && voice.status === null);
  const disposed = vi.spyOn(STTService.prototype, 'dispose');
  finish();
  await stopped;
  expect(disposed).toHaveBeenCalledOnce();
  expect(voiceOf(session)).toMatchObject({ isOn: false, isListening: false, status: null });
});

test('voice chat is paused when there is no recogniser, or when it fails', async () => {
  const session = await openTalk();
  room.fail('The microphone is gone.');
  expect(voiceOf(session)).toMatchObject({ isListening: false, isPaused: true });
  await session.talk((voice) => voice.stopVoiceChatMode());
  vi.spyOn(STTService, 'getInstance').mockRejectedValueOnce(new Error('No models.'));
  await session.talk((voice) => voice.startVoiceChat());
  await until(session, ({ voice }) => voice.isPaused);
  expect(alerts.mock.calls.map(([title]) => title)).toEqual(['STT Error', 'Error initialising STT']);
});

test('nobody hears of the failure of a voice chat that he has not asked for', async () => {
  // Only begins by itself if the last one has not failed.
  await (await openTalk()).close();
  const session = await open(await newChat(), { variant: 'overlay' });
  await listens(session);
  room.fail('No microphone was found.');
  expect([voiceOf(session).isOn, alerts.mock.calls]).toEqual([false, []]);
  await session.talk((voice) => voice.startVoiceChat());
  await listens(session);
  room.fail('No microphone was found.');
  expect(alerts.mock.calls.map(([title]) => title)).toEqual(['STT Error']);
});

test('after something else has used the recogniser, the user can resume the voice chat', async () => {
  const session = await openTalk();
  await (await STTService.getInstance('en')).dispose();
  expect(voiceOf(session)).toMatchObject({ isListening: false, isPaused: true });
  await session.talk((voice) => voice.resumeVoiceChatMode());
  await listens(session);
  room.say('Hello');
  await until(session, ({ entries }) => entries.length === 2);
});

test('replies to typed messages are spoken if that is switched on, and single messages on request', async () => {
  const session = await open(await newChat());
  room.heard.length = 0;
  await session.talk((voice) => voice.toggleTTSMode());
  await say(session, 'One');
  await vi.waitFor(() => expect(room.heard).toEqual(['You said One']));
  await session.talk((voice) => voice.toggleTTSMode());
  await say(session, 'Two');
  await session.talk((voice) => voice.speak('<think>Hm.</think>Three'));
  await vi.waitFor(() => expect(room.heard).toEqual(['You said One', 'Three']));
  expect(room.isListening).toBe(false);
});
