import { type CheerioAPI, load } from 'cheerio/slim';
import type { FoundPage } from './operations.ts';

/** What RSS, its older sister RDF and Atom call their outermost element. */
const FEEDS = ['rss', 'rdf:RDF', 'feed'];
const CONTENTS = ['description', 'content\\:encoded', 'content', 'summary'];

/** The entries of a news feed; null for anything else. */
export function readFeed(xml: string): FoundPage[] | null {
  const $ = load(xml, { xml: true });
  const isFeed = $.root()
    .children()
    .toArray()
    .some(({ name }) => FEEDS.includes(name));
  if (!isFeed) return null;
  const channelImage = $('channel > image > url, rdf\\:RDF > image > url').first().text().trim();
  return $('item, entry')
    .toArray()
    .map((item) => {
      const own = (name: string) => $(item).children(name).first();
      const content = CONTENTS.map((name) => own(name).text().trim()).find(Boolean) ?? '';
      return {
        title: plain(own('title').text()) || 'No Title',
        snippet: plain(content) || content,
        link: linkOf(own) || undefined,
        icon: pictureOf(own, content) || channelImage || undefined,
      };
    });
}

type Own = (name: string) => ReturnType<CheerioAPI>;

/** Atom writes links into attributes, some of them to other things than the entry. */
function linkOf(own: Own): string {
  return own('link:not([rel]), link[rel="alternate"]').attr('href') ?? own('link').text().trim();
}

/** An enclosure may also be a sound. */
function pictureOf(own: Own, content: string): string | undefined {
  const enclosure = own('enclosure');
  const isPicture = /^image\/|^$/.test(enclosure.attr('type') ?? '');
  return (isPicture && enclosure.attr('url')) || /<img[^>]+src="([^">]+)/.exec(content)?.[1];
}

const plain = (html: string) => load(html).text().replace(/\s+/g, ' ').trim();
