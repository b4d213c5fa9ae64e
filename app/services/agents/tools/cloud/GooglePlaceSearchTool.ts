/*
 * Searches for places around the user's position through Veyra Cloud. Each place becomes a card
 * with a map link, while the model gets only the titles.
 */
import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { askVeyraCloud, requireVeyraCloud } from './askVeyraCloud.ts';
import { findPosition } from './findPosition.ts';

interface Place {
  display_name?: string;
  photo_uri?: string;
  place_id: string;
  summary?: string;
}

const MAPS = 'https://www.google.com/maps/search/?api=1';
const SERVICE = 'Google Place search API';

export class GooglePlaceSearchTool extends Tool {
  protected readonly errorPrefix = 'GooglePlaceSearchTool';

  override async prepare(): Promise<void> {
    // The same check as in the run, without asking for a position or the network.
    requireVeyraCloud();
  }

  protected async run({ parameters, context, progress }: ToolStep): Promise<ToolResult> {
    const query = this.requireText(parameters.query, "a 'query' parameter");
    // Stands before the position, so nobody is asked for their location when no server is set.
    requireVeyraCloud();
    const position = await findPosition();
    progress(t('Making web request to {{address}}...', { address: SERVICE }));
    const places = (await askVeyraCloud(
      'search-places',
      { query: query.trim(), ...position },
      SERVICE,
      context,
    )) as Place[];
    // A place without a name keeps an empty title, and its link still finds it by the place id. An
    // empty photo address also falls back to the tool's icon.
    const cards = places.map(({ display_name: title = '', photo_uri, place_id, summary: snippet = '' }) => ({
      title,
      snippet,
      link: `${MAPS}&query=${encodeURIComponent(title)}&query_place_id=${encodeURIComponent(place_id)}`,
      icon: photo_uri || this.icon,
    }));
    progress(t('Obtained results from {{address}}.', { address: SERVICE }), cards);
    return {
      output: `Relevant info after searching Google Place:\n${cards.map(({ title }) => `  - ${title}`).join('\n')}.`,
    };
  }
}
