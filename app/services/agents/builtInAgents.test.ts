import { beforeAll, expect, test, vi } from 'vitest';
import type { HttpRequest } from '../../../phone/ports/http.ts';
import { connectPhone, phone } from '../../../phone/ports/phone.ts';
import { intentModel } from '../../../tests/support/intentModel.ts';
import { device } from '../../../tests/support/testDevice.ts';
import { AGENTS_PATH } from '../../config/folders.ts';

globalThis.veyraConfig = { VEYRA_API_URL: 'https://vendor.test' };
const { AgentsService } = await import('./AgentsService.ts');

const FEED = '<rss><channel><item><title>Whale seen</title><link>https://a.test/</link></item></channel></rss>';
const RESULT = '<li><h2>Tides</h2>High water</li>';
const PAGE = `<body>${RESULT}<ol class="react-results--main">${RESULT}</ol></body>`;
const VENDOR: Record<string, unknown> = {
  'search-spotify': [{ title: 'Sea', link: 'https://s.test/1', snippet: 'by Ann' }],
  'search-places': [{ display_name: 'Café', place_id: 'x' }],
  'weather-forecast': { daily: [{ date: '2027-01-01', temp_c: 3, summary: 'Rain' }] },
};

const asked: string[] = [];
const alerts = vi.fn(async () => 0);

/** Answers all requests to other servers and records them. */
const request = async ({ url }: HttpRequest) => {
  asked.push(new URL(url).host);
  const [, service = ''] = /mcp\/([\w-]+)/.exec(url) ?? [];
  const body = service in VENDOR ? JSON.stringify(VENDOR[service]) : url.includes('ipify') ? '1.2.3.4' : FEED;
  return { ok: true, status: 200, statusText: '', headers: {}, body };
};
const stream = async ({ url, body }: HttpRequest) => {
  asked.push(new URL(url).host);
  const { id } = JSON.parse(String(body));
  const text = JSON.stringify({ id, result: { content: [{ type: 'text', text: 'A model' }] } });
  const chunks = (async function* () {
    yield text;
  })();
  return { ok: true, status: 200, statusText: '', headers: { 'mcp-session-id': 'x' }, chunks, cancel() {} };
};
const scrape = async (url: string) => {
  asked.push(new URL(url).host);
  return PAGE;
};

beforeAll(async () => {
  connectPhone({
    ...device.ports,
    alerts: { ...device.ports.alerts, show: alerts } as never,
    http: { ...phone.http, request, stream } as never,
    links: { open: async () => {} } as never,
    location: { lastKnown: async () => ({ latitude: 1, longitude: 2 }) },
    sms: { isAvailable: async () => true, compose: async () => {} },
  });
  for (const name of ['calendar', 'contacts', 'location'] as const) await phone.control.permission(name, true);
  await phone.control.contacts([
    { firstName: 'Bo', emails: [{ email: 'bo@b.test' }], phoneNumbers: [{ number: '22', isPrimary: true }] },
  ]);
  const words = intentModel({
    happening: 'news_query',
    music: 'play_music',
    weather: 'weather_query',
    eat: 'recommendation_locations',
  });
  await phone.files.makeFolder(AGENTS_PATH);
  for (const [name, bytes] of Object.entries(words)) await phone.files.writeBytes(`${AGENTS_PATH}/${name}`, bytes);
});

const call = (name: string, given: object = {}) =>
  `<tool_call>${JSON.stringify({ name, arguments: given })}</tool_call>`;

const NOTE = 'Note Subject: Milk\nNote Content: Two bottles';

/** A message or reply, the call that the model then writes, and what must happen. */
test.each<[id: string, said: string, answer: string, found: string | RegExp, host?: string]>([
  ['cnn-topstories', 'Any news?', '', /Whale seen/, 'rss.cnn.com'],
  ['create-note', '', NOTE, ''],
  ['ddg-newssearch', 'What is happening?', '', /Tides/, 'duckduckgo.com'],
  ['ddg-websearch', 'Please search the web', call('ddg-websearch', { query: 'tides' }), /Tides/, 'duckduckgo.com'],
  ['detect-intent-create-note', 'Make a note: milk', '', /will create a note/],
  ['dice-roll', 'Roll a dice', '', /rolls a dice and gets [1-6]/],
  ['fox-topstories', 'Any news?', '', /Whale seen/, 'moxie.foxnews.com'],
  ['google-newssearch', 'Any news?', '', /Whale seen/, 'news.google.com'],
  ['hf-mcp-client', '', call('model_search', { query: 'tiny' }), 'A model', 'huggingface.co'],
  ['veyra-introspection', '', call('veyra-apps-info'), /mini-apps/],
  ['read-url', 'Look at https://a.test/page.', '', /High water/, 'a.test'],
  ['read-url', 'Read www.a.test/page', '', /High water/, 'www.a.test'],
  [
    'schedule-event',
    'Put it in my calendar tomorrow at 9',
    call('create-event', { event_name: 'Tea', event_details: 'x' }),
    '',
  ],
  ['set-alarm', 'Set an alarm for 7 am', call('set-alarm', { name: 'Up' }), ''],
  ['spotify-recommend-music', 'Play music on Spotify', '', /Sea: by Ann/, 'vendor.test'],
  ['whats-my-ip', "What's my IP?", '', /1\.2\.3\.4/, 'api.ipify.org'],
  [
    'google-recommend-places',
    'Where can I eat well?',
    call('google-place-search', { query: 'x' }),
    /Café/,
    'vendor.test',
  ],
  ['send-sms', 'Send a message to Bo', call('send-sms', { message: 'Hi' }), ''],
  ['send-email', 'Send an email to Bo', call('send-email', { subject: 'Hi', message: 'Ho' }), ''],
  ['weather-forecast', 'How is the weather?', '', /Rain/, 'vendor.test'],
  ['set-timer', 'Set a timer for ten minutes', '', /^$|timer/],
])('"%s" does its work without a question', async (id, said, answer, found, host) => {
  asked.length = 0;
  const service = await AgentsService.createInstance(scrape, [id]);
  const names: string[] = [];
  const hear = async (text: string, is_output: boolean) => {
    const chatHistory = said ? [{ fromUser: true, message: said }] : [];
    const context = {
      chatHistory,
      abortSignal: null,
      is_output,
      is_voice_mode: false,
      characterId: 'v',
      sessionId: 's',
    };
    const results = await service.run(text, context, (_status, tool) => tool && names.push(tool.name));
    return results.at(-1)?.output;
  };
  let output = said ? await hear(said, false) : '';
  if (answer) output = await hear(answer, true);
  if (typeof found === 'string') expect(output).toBe(found);
  else expect(output).toMatch(found);
  expect(names).not.toEqual([]);
  expect(new Set(asked)).toEqual(new Set(host ? [host] : []));
  expect(alerts).not.toHaveBeenCalled();
  await service.dispose();
});
