/*
 * Runs the cloud tools against a local server that stands in for Veyra Cloud. Tests put the
 * answers into its "found" or "refusal" and read the requested paths from its "searches". Position
 * and alerts are mocks on the connected phone, shared by all tests here.
 */
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { connectPhone, phone } from '../../../../../phone/ports/phone.ts';
import { device } from '../../../../../tests/support/testDevice.ts';
import { VendorServer } from '../../../../../tests/support/vendorServer.ts';

const vendor = await VendorServer.start();
globalThis.veyraConfig = { VEYRA_API_URL: vendor.url };
/**
 * Imported only now, because the app's modules must find the server's address in the configuration
 * when they load.
 */
const { runTool, said } = await import('../../../../../tests/support/runTool.ts');

const alerts = vi.fn(async () => 0);
const lastKnown = vi.fn(
  async (): Promise<{ latitude: number; longitude: number } | null> => ({ latitude: 1.5, longitude: -2 }),
);
// Only a page can give the position.
connectPhone({ ...device.ports, alerts: { show: alerts } as never, location: { lastKnown } });

// The last test takes the permission away, so each test starts by granting it.
beforeEach(() => phone.control.permission('location', true));
afterEach(() => {
  vi.useRealTimers();
  // Empties the server's own list in place, so that the next test sees only its own requests.
  vendor.searches.length = 0;
});
afterAll(() => vendor.close());

test('songs play from their links', async () => {
  vendor.found = { 'search-spotify': [{ title: 'Sea', link: 'https://s.test/1', snippet: 'by Ann' }] };
  const { output, cards } = await runTool('spotify-search', { query: ' sea & sky ' });
  // The spaces around the query are gone, and the ampersand is encoded so that it doesn't start
  // another parameter.
  expect(vendor.searches).toEqual(['/mcp/search-spotify?query=sea%20%26%20sky']);
  expect(output).toBe('Relevant info after searching Spotify:\n  - Sea: by Ann.');
  expect(cards).toEqual([
    { title: 'Sea', snippet: 'by Ann', link: 'https://s.test/1?go=1&play=1', plays: true, icon: 'tools/music.webp' },
  ]);
});

test('places near the user open on a map', async () => {
  vendor.found = {
    'search-places': [
      { display_name: 'Café A', place_id: 'x' },
      { photo_uri: 'https://p.test', place_id: 'y' },
    ],
  };
  const { output, cards } = await runTool('google-place-search', { query: 'cake' });
  // The position follows the query as two more parameters.
  expect(vendor.searches).toEqual(['/mcp/search-places?query=cake&latitude=1.5&longitude=-2']);
  // The second place has no name, which leaves an empty entry before the full stop.
  expect(output).toBe('Relevant info after searching Google Place:\n  - Café A\n  - .');
  expect(cards).toMatchObject([
    {
      snippet: '',
      icon: 'tools/map.webp',
      link: expect.stringMatching(/\/maps\/search\/\?api=1&query=Caf%C3%A9%20A&query_place_id=x$/),
    },
    { icon: 'https://p.test' },
  ]);
});

test('the forecast is that of the day of which the chat speaks, by the clock on the wall', async () => {
  const day = (date: string) => ({ date, temp_c: 3, summary: date });
  vendor.found = { 'weather-forecast': { daily: ['2027-01-01', '2027-01-02', '2027-01-03'].map(day) } };
  const forecast = async (...messages: string[]) =>
    /Date: (.*)/.exec(String((await runTool('weather-forecast', {}, { context: said(...messages) })).output))?.[1];
  // In some time zones this is another day in UTC.
  for (const hour of [0, 23]) {
    // Only the date is faked; timers keep running, as the requests to the server need them. Month
    // 0 is January.
    vi.useFakeTimers({ now: new Date(2027, 0, 2, hour, 30), toFake: ['Date'] });
    expect(await forecast('How is the weather?')).toBe('2027-01-02');
    // The first message given decides: tomorrow wins over the today in the second.
    expect(await forecast('And tomorrow?', 'How is the weather today?')).toBe('2027-01-03');
    expect(await forecast('And today?', 'How will it be tomorrow?')).toBe('2027-01-02');
    // That day isn't in the forecast, so its first day is reported.
    expect(await forecast('And on 5 May?')).toBe('2027-01-01');
  }
  // An answer without any days must end in an error, not in an empty forecast.
  vendor.found = { 'weather-forecast': {} };
  await expect(forecast()).rejects.toThrow('missing daily forecast data');
});

test('without a position or an answer the tool says why', async () => {
  const search = () => runTool('google-place-search', { query: 'x' });
  vendor.refusal = { status: 503, body: '' };
  await expect(search()).rejects.toThrow('Failed to fetch data from Google Place search API. Status: 503');
  vendor.refusal = null;
  // Holds for a single call, after which the mock gives the usual position again.
  lastKnown.mockResolvedValueOnce(null);
  await expect(search()).rejects.toThrow('Unable to retrieve location');
  await phone.control.permission('location', false);
  await expect(search()).rejects.toThrow('Location permission not granted');
  // Only the two location failures show an alert, not the 503. The mock isn't cleared between
  // tests, so this also holds the earlier ones to showing none.
  expect(alerts.mock.calls).toEqual([
    ['Unable to retrieve location', ''],
    ['Permission to access location was denied', ''],
  ]);
});
