/*
 * Tests the list of voices, its search and the previews with a local HTTP server and replaced
 * phone functions. The server must be listening and `veyraConfig` must be set before the tested
 * modules are loaded. They are therefore imported dynamically further down, as static imports
 * would run before any of this code. Each test gets its picker from `load`, which saves the
 * enabled mini-apps and then loads the sections.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import type { MiniAppName } from '../../../models/apps/MiniAppDefinition.ts';
import { TTSType, VEYRA_VOICES } from '../../../models/TTSVoices.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';

const KEY = 'secret-key';
/** A fake ElevenLabs server with one voice. It checks the key. */
const server = createServer(({ url, headers }, response) => {
  if (url !== '/v1/voices' || headers['xi-api-key'] !== KEY) response.writeHead(401);
  // The body depends only on the key. The error repeats the key that was sent, so that a test can
  // check that the user sees "[key]" in its place. The `null` and empty labels test that such
  // values don't become tags.
  response.end(
    headers['xi-api-key'] === KEY
      ? JSON.stringify({
          voices: [
            { voice_id: 'r1', name: 'Rachel', labels: { accent: 'american', age: 'young', use: null, mood: '' } },
            { voice_id: 'r2', name: 'Rachel B', labels: null },
          ],
        })
      : JSON.stringify({ detail: { status: 'invalid_api_key', message: `Unknown key ${headers['xi-api-key']}` } }),
  );
});
// Port 0 lets the system choose a free port, which can be read from `address()` only once the
// server is listening.
await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
afterAll(() => server.close());
globalThis.veyraConfig = {
  ELEVEN_LABS_API_BASE_URL: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
  VEYRA_API_URL: 'http://cloud.test',
};
const { UserSettingsService } = await import('../../settings/UserSettingsService.ts');
const { searchVoices, VoicePicker } = await import('./VoicePicker.ts');
const { TTSService } = await import('../TTSService.ts');

const show = vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
// Listed in the wrong order on purpose for the first test: "Åsa" must come before "Zoe", although
// "Å" has a higher character code than "Z".
vi.spyOn(phone.speech, 'voices').mockResolvedValue([
  { id: 'z', name: 'Zoe', language: 'en-US' },
  { id: 'a', name: 'Åsa', language: 'sv-SE' },
]);
// Forgets only the recorded calls. The replaced result of 0 stays in place.
beforeEach(() => show.mockClear());

async function load(apps: MiniAppName[] = [], filter?: TTSType) {
  // Has to be saved before the picker loads, because sections of mini-apps that aren't enabled are
  // skipped.
  await UserSettingsService.saveEnabledApps(apps);
  const picker = new VoicePicker(filter);
  await picker.load();
  return picker;
}

/** The titles of the sections with their number of voices. */
const shown = ({ state }: Awaited<ReturnType<typeof load>>) =>
  state.getState().sections.map(({ title, voices }) => [title, voices.length]);

test('voices need their mini-app, except those of the device and of a configured cloud', async () => {
  const picker = await load();
  expect(shown(picker)).toEqual([
    ['Native', 2],
    ['Veyra Cloud Voices', 6],
  ]);
  expect(picker.state.getState().sections[0]?.voices.map(TTSService.getVoiceId)).toEqual(['native-a', 'native-z']);
  // The filter alone doesn't show a section: Kokoro stays hidden without its mini-app, while the
  // VITS voices appear once theirs is enabled.
  expect(shown(await load([], TTSType.KOKORO))).toEqual([]);
  expect(shown(await load(['VITSTextToSpeechScreen'], TTSType.VITS_VCTK))).toEqual([['VCTK Voices', 109]]);
});

test('voices without a model are marked as missing', async () => {
  const alba = VEYRA_VOICES.find(({ modelName }) => modelName.includes('alba'));
  await phone.files.makeFolder(alba?.modelDir ?? '');
  // The picker only asks whether the file exists, so any content will do. The voices whose model
  // has no file remain missing.
  await phone.files.writeText(`${alba?.modelDir}/${alba?.modelName}`, 'model');
  const picker = await load(['PiperMediumEnGbTextToSpeechScreen'], TTSType.PIPER_ENGB_MEDIUM);
  const [section] = picker.state.getState().sections;
  expect(section?.missing).toHaveLength(6);
  expect(section?.missing).not.toContain(alba);
});

// Without a key the message comes before any request. A wrong key gets the server's answer, with
// the key replaced. Neither case has voices, but the section is still listed because of its error.
test.each([
  ['', [], 'ElevenLabs API Key is not set.'],
  ['wrong-key', [], 'Failed to load ElevenLabs voices: Unknown key [key]'],
  [KEY, ['eleven-labs-r1', 'eleven-labs-r2'], undefined],
])('ElevenLabs with the key "%s"', async (key, ids, error) => {
  await UserSettingsService.saveSetting(UserSettingKey.ELEVENLABS_API_KEY, key);
  const picker = await load(['ElevenLabsTextToSpeechScreen'], TTSType.ELEVEN_LABS);
  const [section] = picker.state.getState().sections;
  expect(section?.voices.map(TTSService.getVoiceId)).toEqual(ids);
  expect(section?.error).toBe(error);
  if (ids.length) expect(section?.voices[0]?.tags).toEqual(['american', 'young']);
  // A search hides sections without voices.
  expect(searchVoices([...picker.state.getState().sections], 'RACH')).toHaveLength(ids.length && 1);
});

test('the search compares names and tags', async () => {
  const picker = await load();
  const find = (text: string) =>
    searchVoices(picker.state.getState().sections, text).flatMap(({ voices }) => voices.map(({ name }) => name));
  expect(find('ashLEY')).toEqual(['Ashley']);
  // Tags are compared as well as names. "male" is also part of "female", so the next search finds
  // the voices of both.
  expect(find('female')).toEqual(['Sarah', 'Pixie', 'Olivia']);
  expect(find('male')).toEqual(['Sarah', 'Dennis', 'Theodore', 'Pixie', 'Olivia']);
  // The space at the end counts, as the search text isn't trimmed.
  expect(find('ashley ')).toEqual([]);
});

test('a failed preview shows an error, and the next one can start', async () => {
  const picker = await load();
  // With no mini-apps enabled the device's voices are section 0 and the cloud voices section 1.
  const [cloudVoice] = picker.state.getState().sections[1]?.voices ?? [];
  if (!cloudVoice) throw new Error('no voice');
  // A text of spaces only ends the preview before a speech service is created, so no alert
  // appears.
  picker.state.setState({ sampleText: '  ' });
  await picker.preview(cloudVoice);
  expect(show).not.toHaveBeenCalled();
  picker.state.setState({ sampleText: 'Hello' });
  // Not awaited, so that the second call comes while the first is running. `preview` sets
  // `playing` before its first `await`, so the second call returns at once and only one alert is
  // shown.
  const first = picker.preview(cloudVoice);
  await Promise.all([first, picker.preview(cloudVoice)]);
  expect(show).toHaveBeenCalledExactlyOnceWith('Playback Error', expect.stringContaining('login first'));
  // While `playing` is set, every further preview is ignored, so a failure has to clear it.
  expect(picker.state.getState().playing).toBeUndefined();
});
