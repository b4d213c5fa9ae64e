import { askHtml } from '../html/askHtml.ts';
import type { FoundPage } from '../html/htmlOperations.ts';

export async function readFeedItems(xml: string): Promise<FoundPage[]> {
  const items = await askHtml('readFeed', xml);
  if (!items) throw new Error('Invalid RSS feed.');
  return items;
}
