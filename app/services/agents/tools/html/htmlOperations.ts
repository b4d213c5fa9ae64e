import { load } from 'cheerio/slim';
import { isVisible } from '../../../utils/text.ts';
import { getAllTextInHTMLWithDelimiter } from './getAllTextInHTMLWithDelimiter.ts';
import { SEARCH_RESULTS } from './searchResults.ts';

export { readFeed } from './readFeed.ts';

export interface FoundPage {
  title: string;
  snippet: string;
  link?: string;
  /** Address of a picture. */
  icon?: string;
}

interface ResultsPage {
  html: string;
  /** The search engine's scheme and host. */
  base: string;
}

export function findSearchResults({ html, base }: ResultsPage): FoundPage[] {
  const $ = load(html);
  return $(SEARCH_RESULTS)
    .toArray()
    .map((item, index) => ({
      title: `Organic Result #${index + 1}`,
      snippet: getAllTextInHTMLWithDelimiter(item, ' ').trim(),
      link: absolute($(item).find('a').attr('href'), base),
      icon: absolute($(item).find('img').attr('src'), base),
    }));
}

export function findNewsResults({ html, base }: ResultsPage): FoundPage[] {
  const $ = load(html);
  return $('body li')
    .toArray()
    .map((item) => ({
      snippet: $(item).find('h2').text().trim(),
      link: absolute($(item).find('a').attr('href'), base),
      icon: absolute($(item).find('img').attr('src'), base),
    }))
    .filter(({ snippet }) => snippet)
    .map((found, index) => ({ title: `Result #${index + 1}`, ...found }));
}

/** The page's title and main text; "" if it has no text. */
export function stripHtml(html: string): string {
  const $ = load(html);
  const title = $('title').text();
  $('script, style, title').remove();
  // Short pages may lack the element.
  const bodies = $('body').length ? $('body').toArray() : $.root().toArray();
  const text = bodies.map((body) => getAllTextInHTMLWithDelimiter(body, ' ')).join('');
  return isVisible(text) ? `${title}\n\n${text.replace(/\n\s*\n/g, '\n').trim()}` : '';
}

function absolute(link: string | undefined, base: string): string | undefined {
  if (link?.startsWith('//')) return `https:${link}`;
  return link?.startsWith('/') ? base + link : link || undefined;
}
