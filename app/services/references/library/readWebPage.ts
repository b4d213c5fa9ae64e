import { load } from 'cheerio/slim';

const LONGEST_NAME = 50;
const UNSEEN = 'script, style, noscript';
const SCRIPTS_AND_LOOKS = ['style', 'onclick', 'onload'];

interface WebPage {
  html: string;
  link: string;
  stripHtml: boolean;
}

/** A document's name and text from a page as a browser shows it. */
export function readWebPage({ html, link, stripHtml }: WebPage): { name: string; content: string } {
  const $ = load(html);
  const name = nameOf($('title').not('svg title').text() || link);
  $(UNSEEN).remove();
  for (const attribute of SCRIPTS_AND_LOOKS) $(`[${attribute}]`).removeAttr(attribute);
  // Paragraphs and cells don't run into each other.
  $('body *').after('\n');
  const content = (stripHtml ? $('body').text() : $('body').html()) ?? '';
  return { name, content: content.replace(/\n\s*\n/g, '\n').trim() };
}

function nameOf(title: string): string {
  const name = title
    .replace(/[^\p{L}\p{M}\p{N}_\s]/gu, '')
    .replace(/\s/g, ' ')
    .trim();
  return name && name.length <= LONGEST_NAME ? name : 'unamed-webpage';
}
