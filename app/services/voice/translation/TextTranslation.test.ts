/*
 * Tests typed and dictated text on its way to a translation, then the download, deletion and
 * search of language pairs, and last the settings for chats. The fake model puts its pair in front
 * of the text, so "en-de Hello" tells which model has answered. Translations arrive after write
 * has returned, so the tests wait for the state to change. Written text outlasts a closed screen,
 * which is why several tests empty it before they close.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { localServer } from '../../../../tests/support/localServer.ts';
import { Room } from '../../../../tests/support/talk.ts';
import { installTranslator, translatorFiles } from '../../../../tests/support/translatorModel.ts';
import { ARCHIVES } from '../../../config/downloads.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { STTService } from '../STTService.ts';
import { ChatTranslation } from './ChatTranslation.ts';
import { listPairs, searchPairs } from './findPairs.ts';
import { OpusMTService } from './OpusMTService.ts';
import { PairModels, pairModels } from './PairModels.ts';
import { TextTranslation } from './TextTranslation.ts';

const room = new Room();
const show = vi.spyOn(phone.alerts, 'show').mockResolvedValue(1);
const translate = vi.spyOn(phone.CTranslate2, 'translate_opusmt');
const release = vi.spyOn(phone.CTranslate2, 'release_model');

beforeEach(async () => {
  show.mockClear();
  release.mockClear();
  // The folder of a model ends with its pair, so the last five characters are "en-de" or "de-en".
  translate.mockImplementation(async (folder, sentence) => `${folder.slice(-5)} ${sentence}`);
  // Installed again before each test, because a test may delete one of them.
  await Promise.all(['en-de', 'de-en'].map(installTranslator));
});

async function openTranslation(): Promise<TextTranslation> {
  const text = new TextTranslation();
  await text.open();
  return text;
}

test('typed text is translated; after two quick language changes the last one is active', async () => {
  await UserSettingsService.saveSetting(UserSettingKey.TRANSLATE_LAST_SELECTED_MODEL, 'de-en');
  const text = await openTranslation();
  text.write('Hallo');
  await vi.waitFor(() => expect(text.state.getState().translation).toBe('de-en Hallo'));
  // None of the swaps is awaited before the next one starts. Each exchanges the languages and also
  // the two texts, so an odd number ends with en-de and the former translation as input. The old
  // input is shown as its translation without asking the model.
  const switches = [text.swapLanguages(), text.swapLanguages(), text.swapLanguages()];
  await Promise.all(switches);
  const swapped = { pair: 'en-de', input: 'de-en Hallo', translation: 'Hallo', isLoading: false };
  expect(text.state.getState()).toEqual(swapped);
  text.write('Hello');
  await vi.waitFor(() => expect(text.state.getState().translation).toBe('en-de Hello'));
  expect(await UserSettingsService.getSetting(UserSettingKey.TRANSLATE_LAST_SELECTED_MODEL)).toBe('en-de');
  text.write('');
  await text.close();
  // A model is released only with its last user. If one of the swaps left a translator behind, the
  // release of its model would be missing here.
  expect(release.mock.calls.flat().map((folder) => folder.slice(-5))).toEqual(['de-en', 'en-de']);
});

test('the text is kept after language changes, a late model download, and closing the screen', async () => {
  // The refresh tells the shared list that the model is gone. The pair can still be selected, but
  // its text stays without a translation.
  await OpusMTService.deleteModel('de-en');
  await pairModels.refresh();
  const left = await openTranslation();
  await left.selectPair('de-en');
  left.write('Hallo');
  await left.close();

  const text = await openTranslation();
  const shows = (state: object) => vi.waitFor(() => expect(text.state.getState()).toMatchObject(state));
  await shows({ pair: 'de-en', input: 'Hallo', translation: '' });
  // The download can be started anywhere.
  await installTranslator('de-en');
  // The new list is enough to make the open screen translate the waiting text; nothing is written
  // again.
  await pairModels.refresh();
  await shows({ input: 'Hallo', translation: 'de-en Hallo' });
  // Unlike a swap, selecting a pair keeps the input and translates it anew.
  await text.selectPair('en-de');
  await shows({ input: 'Hallo', translation: 'en-de Hallo' });
  text.write('');
  await text.close();
});

test('a stored pair with an unknown language is replaced by the default', async () => {
  await UserSettingsService.saveSetting(UserSettingKey.TRANSLATE_LAST_SELECTED_MODEL, 'en-xx');
  const text = await openTranslation();
  // The name of "xx" cannot be looked up, so the default must be chosen before the pair is used,
  // and without an alert.
  expect(text.state.getState()).toMatchObject({ pair: 'en-de', isLoading: false });
  expect(show).not.toHaveBeenCalled();
  await text.close();
});

test('closing the screen while it is opening releases translator and recogniser', async () => {
  const made = vi.spyOn(OpusMTService, 'createInstance');
  const text = new TextTranslation();
  const opening = text.open();
  // Closes before a translator has been requested. The opening that is still running must notice
  // this and create none.
  await text.close();
  await opening;
  expect(made).not.toHaveBeenCalled();
  const second = new TextTranslation();
  const late = second.open();
  await vi.waitFor(() => expect(second.state.getState().pair).toBe('en-de'));
  // Now the screen closes when a translator has been requested but opening may not have finished.
  // The first part made none, and beforeEach cleared the releases, so equal counts mean that each
  // one was disposed of.
  await vi.waitFor(() => expect(made).toHaveBeenCalled());
  await second.close();
  await late;
  expect(release).toHaveBeenCalledTimes(made.mock.calls.length);
});

test('only speech during the press of the button is added to the text', async () => {
  const text = await openTranslation();
  const { dictation } = text;
  const input = () => text.state.getState().input;
  await dictation.press();
  room.say('Hello');
  // After each utterance a held button starts the recogniser again. The next words must wait for
  // that, or nobody would be listening.
  await vi.waitFor(() => expect(room.isListening).toBe(true));
  // A sound in brackets adds no words to the text, but listening still has to start again after
  // it.
  room.say('[music]');
  await vi.waitFor(() => expect(room.isListening).toBe(true));
  dictation.release();
  expect(dictation.state.getState().status).toBe('Processing...');
  // Spoken after the release but within the second before the recogniser is stopped, so it still
  // belongs to this press. As the button is up, these words also clear the status.
  room.say('my friend');
  expect([input(), dictation.state.getState().status]).toEqual(['Hello my friend', '']);

  // The delayed stop of the first press must not end the second one.
  await wait(500);
  await dictation.press();
  // Together with the 500 ms before, this passes the 1000 ms after which the first release would
  // stop the recogniser. The second press has cleared that timer, so it is still listening.
  await wait(700);
  expect(room.isListening).toBe(true);
  dictation.release();
  await vi.waitFor(() => expect(room.isListening).toBe(false));
  await vi.waitFor(() => expect(dictation.state.getState().status).toBe(''));
  // Nothing was said during the second press, so onText was not called and the earlier text
  // remains.
  expect(input()).toBe('Hello my friend');
  await text.close();
});

test('spoken words follow typed ones, and replace only spoken ones', async () => {
  const text = await openTranslation();
  // The release leaves a timer running, which the next press clears. Each press collects its words
  // from the beginning.
  const dictate = async (words: string) => {
    await text.dictation.press();
    room.say(words);
    text.dictation.release();
    return text.state.getState().input;
  };
  text.write('A pasted letter.');
  expect(await dictate('Hello')).toBe('A pasted letter. Hello');
  // The second press replaces "Hello", because that was spoken, but not the typed sentence before
  // it.
  expect(await dictate('Goodbye')).toBe('A pasted letter. Goodbye');
  // Editing turns the whole text into typed text, including the word "Goodbye" that was spoken.
  // The next words are added after it, without a space because it ends with a line break.
  text.write('A pasted letter. Goodbye, Ann.\n');
  expect(await dictate('Hello')).toBe('A pasted letter. Goodbye, Ann.\nHello');
  text.write('');
  await text.close();
});

test('without a recogniser the reason is shown, and translation still works', async () => {
  // Only the next call fails. Dictation catches the error and shows it as its status, so opening
  // the screen still succeeds.
  vi.spyOn(STTService, 'getInstance').mockRejectedValueOnce(new Error('No models.'));
  const text = await openTranslation();
  expect(text.dictation.state.getState()).toEqual({ status: 'Failed to initialize STT: No models.', isReady: false });
  text.write('Hello');
  await vi.waitFor(() => expect(text.state.getState().translation).toBe('en-de Hello'));
  await text.close();
});

test('a language pair is installed when all its files exist, and can be deleted', async () => {
  const files: Record<string, Uint8Array> = translatorFiles();
  const { url } = await localServer((request, response) => {
    const file = files[request.url?.slice(1) ?? ''];
    response.writeHead(file ? 200 : 404).end(file);
  });
  const offer = (names: string[]) => {
    // Decides which files the archive of fr-en names. The server answers 404 for a name that it
    // does not have.
    ARCHIVES['translator/fr-en'] = { parts: names.map((path) => ({ path, url: `${url}/${path}` })) };
  };
  const models = new PairModels();
  await models.refresh();
  expect(models.state.getState()).toEqual({ downloadedPairs: ['de-en', 'en-de'] });
  // The server has this file, but source.spm is required too, so the download fails as incomplete.
  offer(['model.bin']);
  expect(await models.download('fr-en')).toBe(false);
  // This leads to a 404, which NOT_PUBLISHED recognises. The user then reads that the pair is not
  // available instead of a technical message.
  offer(['config.json']);
  expect(await models.download('fr-en')).toBe(false);
  expect(await models.download('en-ja')).toBe(false);
  expect(show.mock.calls.map(([, message]) => message)).toEqual([
    'Failed to download model: French - English was published without some of its files.',
    'This language pair is not available.',
    'This language pair is not available.',
  ]);
  // The first attempt offered model.bin, and that file alone makes a pair count as downloaded. A
  // failed download must therefore not leave it in the folder of the model.
  expect(await OpusMTService.isModelDownloaded('fr-en')).toBe(false);

  offer(Object.keys(files));
  expect(await models.download('fr-en')).toBe(true);
  expect(models.state.getState()).toEqual({ downloadedPairs: ['de-en', 'en-de', 'fr-en'] });
  expect(await models.delete('fr-en')).toBe(true);
  expect(models.state.getState().downloadedPairs).toEqual(['de-en', 'en-de']);
});

test('pairs are found by words of both languages, installed ones first', () => {
  const pairs = listPairs(['fr-en', 'de-en']);
  const found = (query: string) => searchPairs(pairs, query).map(({ pair }) => pair);
  // The installed pairs come first, sorted and not in the order in which they were given. The
  // others follow.
  expect(found('').slice(0, 4)).toEqual(['de-en', 'fr-en', 'aed-es', 'af-de']);
  // Each word may match either language, whatever its case or position, so both directions are
  // found.
  expect(found('english GERMAN')).toEqual(['de-en', 'en-de']);
  expect(found('klingon')).toEqual([]);
});

test("the last choice determines the model's language; switching it on again resets the languages", async () => {
  const chats = new ChatTranslation();
  // Fills the store without opening the settings first. The selections below need this, because
  // they change nothing while the languages are null.
  await chats.toggle(true);
  await chats.selectInputPair('fr-en');
  await chats.selectOutputPair('es-de');
  const stored = () => UserSettingsService.getSetting(UserSettingKey.TRANSLATE_LLM_SETTINGS);
  // "fr-en" sets the first two languages, then "es-de" replaces en by es and leaves fr alone.
  expect(await stored()).toEqual({ fromLang: 'fr', modelLang: 'es', toLang: 'de' });
  await chats.toggle(false);
  expect(await stored()).toBeNull();
  // Switching off has overwritten the chosen languages with null, so this starts from the defaults
  // again.
  await chats.toggle(true);
  expect(await stored()).toEqual({ fromLang: 'de', modelLang: 'en', toLang: 'de' });
  await chats.toggle(false);
});
