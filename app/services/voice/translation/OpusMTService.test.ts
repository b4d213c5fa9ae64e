/*
 * Tests the translator through a spy on the native call, which shows the exact sentences that
 * reach the model. Most tests use a fake model that answers in upper case, so a changed or
 * repeated part is easy to see. The last two tests work with the installed model itself, because
 * they are about its process and its release. Some tests call translate directly, others go
 * through the queue of translateNext, which reports results by callback and shows errors as
 * alerts.
 */
import { kill } from 'node:process';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { device } from '../../../../tests/support/testDevice.ts';
import { installTranslator } from '../../../../tests/support/translatorModel.ts';
import { OpusMTService } from './OpusMTService.ts';

const show = vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
const native = vi.spyOn(phone.CTranslate2, 'translate_opusmt');
/**
 * Empties the record of calls while reading it, so each use returns only the sentences sent since
 * the previous use.
 */
const asked = () => native.mock.calls.splice(0).map(([, sentence]) => sentence);

// mockClear forgets the calls but keeps the implementations, so show still answers 0.
beforeEach(() => {
  show.mockClear();
  native.mockClear();
});

/** "Translates" into upper case. */
async function newTranslator(): Promise<OpusMTService> {
  await installTranslator('en-de');
  native.mockImplementation(async (_folder, sentence) => sentence.toUpperCase());
  const translator = await OpusMTService.createInstance('en-de');
  // The number of users per model is static and shared by these tests. A translator left open
  // would keep it above zero, and the last test would wait in vain for release_model.
  onTestFinished(() => translator.dispose());
  return translator;
}

// Each row has the text, the sentences sent to the model, and the joined result. White space
// between sentences is not sent, but put back by join: "Hello." and "Next\nline" keep their line
// break. A text without letters, such as "?", never reaches the model.
test.each([
  ['Hello. How are you?', ['Hello.', 'How are you?'], 'HELLO. HOW ARE YOU?'],
  ['Wait... what?', ['Wait...', 'what?'], 'WAIT... WHAT?'],
  ['He said "Go." *She nods.* Fine', ['He said "Go."', '*She nods.*', 'Fine'], 'HE SAID "GO." *SHE NODS.* FINE'],
  ['...hello', ['hello'], '...HELLO'],
  ['?', [], '?'],
  ['Hello. ', ['Hello.'], 'HELLO.'],
  ['Hello.\nNext\nline', ['Hello.', 'Next\nline'], 'HELLO.\nNEXT\nLINE'],
  ['It costs 3.50 euros. Fine! 😊', ['It costs 3.50 euros.', 'Fine!'], 'IT COSTS 3.50 EUROS. FINE! 😊'],
  ['Buy:\n- tea\n- milk\n\nBye', ['Buy:', '- tea', '- milk', 'Bye'], 'BUY:\n- TEA\n- MILK\n\nBYE'],
  ['a。b！c？d।e;f', ['a。', 'b！', 'c？', 'd।', 'e;', 'f'], 'A。B！C？D।E;F'],
])('%j is translated sentence by sentence', async (text, sentences, translation) => {
  const translator = await newTranslator();
  expect(await translator.translate(text)).toBe(translation);
  expect(asked()).toEqual(sentences);
});

// The fake also changes code: "RUN `NPM I`." no longer contains `npm i`, so ask translates only
// the words around it. The name main.py counts as ordinary text, but its dot does not end a
// sentence; otherwise join would add a space after it.
test.each([
  ['Run `npm i`. Then go.', 'RUN `npm i`. THEN GO.'],
  ['See https://a.test/b?c=d;e. Or ask me@home.test!', 'SEE https://a.test/b?c=d;e. OR ASK me@home.test!'],
  ['Read [the map](https://a.test) and $x^2$ now.', 'READ [THE MAP](https://a.test) AND $x^2$ NOW.'],
  ['Use this:\n```js\nlet a = 1; // one.\n```\nDone', 'USE THIS:\n```js\nlet a = 1; // one.\n```\nDONE'],
  ['| Name | Age |\n|---|:--|\n| Ann | 5 |', '| NAME | AGE |\n|---|:--|\n| ANN | 5 |'],
  ['Open main.py. Fine.', 'OPEN MAIN.PY. FINE.'],
])('code and addresses in %j are not translated', async (text, translation) => {
  const translator = await newTranslator();
  // Grows the text by three characters at a time, so a cut can fall inside code or an address. If
  // such a fragment were committed as a sentence, its wrong translation would remain in the final
  // result.
  for (let end = 1; end < text.length; end += 3) await translator.translate(text.slice(0, end));
  expect(await translator.translate(text)).toBe(translation);
});

test('spaces are added between sentences if the new language needs them', async () => {
  const translator = await newTranslator();
  // The Chinese sentences have 3 and 5 characters and no space between them. After "Yes 3." join
  // sees a full stop, no white space and a following letter, so it adds the space.
  native.mockImplementation(async (_folder, sentence) => `Yes ${sentence.length}.`);
  expect(await translator.translate('你好。我是维拉。')).toBe('Yes 3. Yes 5.');
});

test('each complete sentence of a growing text is translated and reported once', async () => {
  const translator = await newTranslator();
  const complete: string[] = [];
  const grow = async (text: string) => {
    const result = await translator.translate(text, (part, isComplete) => isComplete && complete.push(part));
    return [result, ...asked()];
  };
  expect(await grow('Hm... Hello. How are you?')).toEqual([
    'HM... HELLO. HOW ARE YOU?',
    'Hm...',
    'Hello.',
    'How are you?',
  ]);
  // "How are you?" is sent a second time, because the last sentence may still grow and is never
  // committed. The first two now come from the committed translation.
  expect(await grow('Hm... Hello. How are you? Fine')).toEqual([
    'HM... HELLO. HOW ARE YOU? FINE',
    'How are you?',
    'Fine',
  ]);
  expect(complete).toEqual(['HM...', 'HELLO.', 'HOW ARE YOU?']);
  // This text does not start with the committed one, so everything is reset and both sentences are
  // sent again.
  expect(await grow('Hm. Hello.')).toEqual(['HM. HELLO.', 'Hm.', 'Hello.']);
});

test('a new reply with the same beginning is reported from its first sentence', async () => {
  const translator = await newTranslator();
  const complete: string[] = [];
  const give = (text: string, whole?: object) =>
    translator.translateNext(
      text,
      () => {},
      (part, isComplete) => isComplete && complete.push(part),
      whole,
    );
  // Each object stands for one reply, and a change of object resets the committed text. The last
  // call names none and therefore continues with the other reply, where "Hello." is already
  // committed and only "And you?" is new.
  const [one, other] = [{}, {}];
  await give('Hello. How', one);
  await give('Hello. How are you? Fine', one);
  await give('Hello. And', other);
  await give('Hello. And you? I');
  expect(complete).toEqual(['HELLO.', 'HOW ARE YOU?', 'HELLO.', 'AND YOU?']);
});

test('of the texts that arrive during a translation, only the newest is translated', async () => {
  const translator = await newTranslator();
  const results: string[] = [];
  const give = (text: string, asker: string) =>
    translator.translateNext(text, (translation, source) => results.push(`${asker}: ${source} ${translation}`));
  // The first text leaves the queue at once. The second waits there and is overwritten by the
  // third, so its callback never runs. All three calls return the promise of the same run.
  await Promise.all([give('a', 'first'), give('b', 'second'), give('c', 'third')]);
  await give('', 'emptied');
  await give('d', 'last');
  expect(results).toEqual(['first: a A', 'third: c C', 'emptied:  ', 'last: d D']);
});

test('after an error only one alert is shown, until a translation has worked again', async () => {
  const translator = await newTranslator();
  const results: string[] = [];
  const give = (text: string) => translator.translateNext(text, (translation) => results.push(translation));
  // The first text fails while the second waits, then the second fails without an alert because
  // hasShownError is set. The success of "c" clears it, so the failure of "d" is shown again.
  native.mockRejectedValueOnce(new Error('gone')).mockRejectedValueOnce(new Error('gone'));
  await Promise.all([give('a'), give('b')]);
  await give('c');
  native.mockRejectedValueOnce(new Error('gone'));
  await give('d');
  expect(results).toEqual(['C']);
  const alert = ['Error', 'Failed to translate: gone'];
  expect(show.mock.calls).toEqual([alert, alert]);
});

test('the next text is translated after the process of the model has crashed', async () => {
  const translator = await newTranslator();
  native.mockRestore();
  const results: string[] = [];
  const give = (text: string) => translator.translateNext(text, (translation) => results.push(translation));
  await give('ab');
  // Not awaited, so that the processes are killed while this text is pending. The promise still
  // resolves, because translateQueued catches the error.
  const lost = give('c');
  for (const process of device.context.modelProcesses) kill(process, 'SIGKILL');
  await lost;
  await give('ab');
  expect(results).toEqual([expect.stringMatching(/\S/), results[0]]);
  expect(show).toHaveBeenCalledExactlyOnceWith('Error', 'Failed to translate: The work has stopped unexpectedly.');
});

test('a real model is loaded for its first user, and released with the last one', async () => {
  await installTranslator('en-de');
  const release = vi.spyOn(phone.CTranslate2, 'release_model');
  const [one, other] = [await OpusMTService.createInstance('en-de'), await OpusMTService.createInstance('en-de')];
  const results: string[] = [];
  // Not awaited either: dispose must wait for the run, so the result has arrived when it returns.
  one.translateNext('ab. c', (translation) => results.push(translation));
  await one.dispose();
  expect(results).toEqual([expect.stringMatching(/\S/)]);
  expect(release).not.toHaveBeenCalled();
  other.translateNext('ab. c', (translation) => results.push(translation));
  // Sets isAbandoned before it waits. The run still ends, but neither a result nor an alert comes
  // from it, and the model is released because this was its last user.
  await other.abandon();
  expect(results).toHaveLength(1);
  expect(release).toHaveBeenCalledOnce();

  await OpusMTService.deleteModel('en-de');
  expect(await OpusMTService.getDownloadedPairs()).toEqual([]);
  await expect(OpusMTService.createInstance('en-de')).rejects.toThrow('Translator model pair en-de not downloaded.');
});
