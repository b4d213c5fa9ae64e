/*
 * Serves fixed pages from one local port and records which were asked for. A request with a "q"
 * parameter is a search, whatever its path; without one, the path chooses the feed, the article or
 * an error. The results appear only when the page's script has run for 300 ms, so a reader that
 * takes the first HTML finds just "Loading".
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

/** The results page of a search engine, which is filled by a script. */
const RESULTS = (query: string) => `<!DOCTYPE html><html><head><title>${query} at the search engine</title></head>
<body><p>Loading</p><script>
  const found = [
    ['/l/?to=tides', 'Tides <b>&amp; moon</b>', 'High water comes twice a day.', '//icons.test/tides.ico'],
    ['/article', 'The harbour', 'High tide today at 6:40 pm.', null],
    ['https://sea.test/', 'Sea', 'Waves', null],
    ['https://four.test/', 'Four', 'Too many', null],
  ];
  setTimeout(() => {
    const items = found.map(([link, title, text, icon]) => '<li><article>' + (icon ? '<img src="' + icon + '">' : '') +
      '<h2><a href="' + link + '">' + title + '</a></h2><div>' + text + '</div></article></li>');
    document.querySelector('p').outerHTML = '<ol class="react-results--main">' + items.join('') + '</ol>';
  }, 300);
</script></body></html>`;

/**
 * The script marks the body, which shows whether the page's scripts were run. Neither its code nor
 * the style belongs to the readable text.
 */
const ARTICLE = `<!DOCTYPE html><html><head><title>The harbour</title><style>p { color: red }</style></head>
<body><h1>Harbour</h1><p>High tide today at 6:40 pm.</p><script>document.body.dataset.read = 'yes'</script></body></html>`;

/**
 * Both parts are inserted as they are, so they must already be escaped for XML.
 */
const item = (title: string, more: string) => `<item><title>${title}</title>${more}</item>`;
/**
 * The stories differ in form: escaped HTML, HTML in CDATA, a picture without title or link, and a
 * link without description.
 */
const FEED = `<?xml version="1.0" encoding="UTF-8"?>
<rss version="2.0" xmlns:media="http://search.yahoo.com/mrss/"><channel><title>Top stories</title>
<image><url>https://news.test/logo.png</url></image>
${item('Whale &amp; calf seen', '<link>https://news.test/whale</link><description>&lt;a href="x"&gt;Whale&lt;/a&gt;&amp;nbsp;seen off the coast</description>')}
${item('Storm', '<link>https://news.test/storm</link><description><![CDATA[<img alt="" src="https://news.test/storm.jpg"><p>It blows.</p>]]></description>')}
${item('', '<enclosure url="https://news.test/photo.jpg" type="image/jpeg"/><description>Untitled</description>')}
${item('Fourth', '<link>https://news.test/4</link>')}
</channel></rss>`;

/** A fake internet with a search engine, news and an article. */
export class LocalWeb {
  readonly asked: string[] = [];
  private readonly server = createServer((request, response) => {
    const url = new URL(request.url ?? '/', 'http://web');
    // Browsers ask for the icon on their own, which would make the record unpredictable.
    if (url.pathname !== '/favicon.ico') this.asked.push(url.pathname + url.search);
    const query = url.searchParams.get('q');
    // The default for all answers; the feed replaces it before it is sent.
    response.setHeader('content-type', 'text/html; charset=utf-8');
    // Search engines open another site for such queries.
    const [, elsewhere] = /[!\\]\S*\s*(http\S+)/.exec(query ?? '') ?? [];
    if (elsewhere) response.writeHead(302, { location: elsewhere }).end();
    else if (query !== null) response.end(RESULTS(query));
    else if (url.pathname === '/rss') response.setHeader('content-type', 'application/xml').end(FEED);
    else if (url.pathname === '/article') response.end(ARTICLE);
    else response.writeHead(404).end();
  });

  static async start(): Promise<LocalWeb> {
    const web = new LocalWeb();
    await new Promise<void>((done) => web.server.listen(0, '127.0.0.1', done));
    return web;
  }

  get url(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  async close(): Promise<void> {
    // Browsers keep connections open, and closing would wait for them.
    this.server.closeAllConnections();
    await new Promise((done) => this.server.close(done));
  }
}
