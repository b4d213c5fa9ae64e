/*
 * Searches for songs through Veyra Cloud and shows them as cards that can play. The server address
 * is checked before any progress is reported.
 */
import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { askVeyraCloud, requireVeyraCloud } from './askVeyraCloud.ts';

interface Song {
  title: string;
  link: string;
  snippet: string;
}

/** The link opens the player, which starts at once. */
const PLAY = '?go=1&play=1';

export class SpotifySearchTool extends Tool {
  protected readonly errorPrefix = 'SpotifySearchTool';

  protected async run({ parameters, context, progress }: ToolStep): Promise<ToolResult> {
    const query = this.requireText(parameters.query, "a 'query' parameter");
    requireVeyraCloud();
    progress(t('Making web request to {{address}}...', { address: 'Spotify search API' }));
    const songs = (await askVeyraCloud(
      'search-spotify',
      { query: query.trim() },
      'Spotify search API',
      context,
    )) as Song[];
    const cards = songs.map(({ title, link, snippet }) => ({
      title,
      snippet,
      link: link + PLAY,
      plays: true,
      icon: this.icon,
    }));
    progress(t('Obtained results from {{address}}.', { address: 'Spotify search API' }), cards);
    // The model gets title and snippet only; the links stay in the cards.
    const lines = cards.map(({ title, snippet }) => `  - ${title}: ${snippet}`);
    return { output: `Relevant info after searching Spotify:\n${lines.join('\n')}.` };
  }
}
