import { type CheerioAPI, load } from 'cheerio/slim';
import type { FoundPage } from './htmlOperations.ts';

/** Root elements of RSS, RDF and Atom. */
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
        title: decoded(own('title').text()) || 'No Title',
        snippet: plain(content) || content,
        link: linkOf(own) || undefined,
        icon: pictureOf(own, content) || channelImage || undefined,
      };
    });
}

type Own = (name: string) => ReturnType<CheerioAPI>;

/** Atom has links in attributes, and some don't lead to the entry. */
function linkOf(own: Own): string {
  return own('link:not([rel]), link[rel="alternate"]').attr('href') ?? own('link').text().trim();
}

/** Enclosures may also be sounds. */
function pictureOf(own: Own, content: string): string | undefined {
  const enclosure = own('enclosure');
  const isPicture = /^image\/|^$/.test(enclosure.attr('type') ?? '');
  return (isPicture && enclosure.attr('url')) || /<img[^>]+src="([^">]+)/.exec(content)?.[1];
}

/** Titles should be plain text, but some feeds have HTML entities in them. */
const decoded = (title: string) => plain(title.replaceAll('<', '&lt;'));

const plain = (html: string) => load(html).text().replace(/\s+/g, ' ').trim();
