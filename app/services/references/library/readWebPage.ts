/*
 * Parses a page and gives a short name and its content, as plain text or as HTML. Line breaks are
 * put after the elements before the content is taken, and runs of them are then reduced to one.
 */
import { load } from 'cheerio/slim';

const MAXIMUM_NAME_LENGTH = 50;
const INVISIBLE = 'script, style, noscript';
const REMOVED_ATTRIBUTES = ['style', 'onclick', 'onload'];

interface WebPage {
  html: string;
  link: string;
  stripHtml: boolean;
}

/** Name and text of a web page. */
export function readWebPage({ html, link, stripHtml }: WebPage): { name: string; content: string } {
  const $ = load(html);
  // Titles inside an svg describe a drawing, not the page.
  const name = nameOf($('title').not('svg title').text() || link);
  $(INVISIBLE).remove();
  for (const attribute of REMOVED_ATTRIBUTES) $(`[${attribute}]`).removeAttr(attribute);
  // Keeps the texts of neighbouring elements apart.
  $('body *').after('\n');
  const content = (stripHtml ? $('body').text() : $('body').html()) ?? '';
  return { name, content: content.replace(/\n\s*\n/g, '\n').trim() };
}

function nameOf(title: string): string {
  const name = title
    .replace(/[^\p{L}\p{M}\p{N}_\s]/gu, '')
    .replace(/\s/g, ' ')
    .trim();
  // A title that is too long is replaced, not cut.
  return name && name.length <= MAXIMUM_NAME_LENGTH ? name : 'unamed-webpage';
}
