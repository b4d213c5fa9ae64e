/*
 * Runs the search and page-reading tools against a local web server and checks their output,
 * progress reports and cards. The first import connects `phone` to a temporary device.
 */
import './support/testDevice.ts';
import { afterAll, expect, test } from 'vitest';
import { LocalWeb } from './support/localWeb.ts';

const web = await LocalWeb.start();
globalThis.veyraConfig = { SEARCH_ENGINE_URL: web.url };
/**
 * A static import would be evaluated before the configuration is set, so this one is dynamic.
 */
const { runTool, said } = await import('./support/runTool.ts');
afterAll(() => web.close());

test('a search returns the first three results', async () => {
  const { output, reports, cards } = await runTool('ddg-websearch', { query: 'tides & moon' });
  expect(web.asked[0]).toBe('/?q=tides%20%26%20moon&va=e&ia=web');
  expect(output).toBe(
    `Relevant info after searching the web:
  - Organic Result #1: Tides & moon High water comes twice a day.
  - Organic Result #2: The harbour High tide today at 6:40 pm.
  - Organic Result #3: Sea Waves`,
  );
  expect(reports).toEqual(['Searching DuckDuckGo...', 'Found 3 results.']);
  expect(cards).toMatchObject([
    { link: `${web.url}/l/?to=tides`, icon: 'https://icons.test/tides.ico' },
    { link: `${web.url}/article`, icon: 'tools/search.webp' },
    { link: 'https://sea.test/' },
  ]);
});

test('a page can be read whose address contains earlier messages', async () => {
  // `{{input}}` becomes the previous output in encoded form: `a b&c` turns into `a%20b%26c`, the
  // address that the context contains.
  const url = `${web.url}/article?about=`;
  const page = await runTool(
    'web-scraper',
    { url: `${url}{{input}}` },
    { previous: { output: 'a b&c' }, context: said(`${url}a%20b%26c`) },
  );
  expect(page.output).toContain('data-read="yes"');
});
