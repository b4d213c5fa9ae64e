import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { askVendor, requireVendor } from './askVendor.ts';

interface Song {
  title: string;
  link: string;
  snippet: string;
}

/** The link opens the player, which begins at once. */
const PLAY = '?go=1&play=1';

export class SpotifySearchTool extends Tool {
  protected readonly failsAs = 'SpotifySearchTool';

  protected async run({ parameters, context, progress }: ToolStep): Promise<ToolResult> {
    const query = this.needed(parameters.query, "a 'query' parameter");
    requireVendor();
    progress('Making web request to Spotify search API...');
    const songs = (await askVendor('search-spotify', { query: query.trim() }, 'Spotify search API', context)) as Song[];
    const cards = songs.map(({ title, link, snippet }) => ({ title, snippet, link: link + PLAY, icon: this.icon }));
    progress('Obtained results from Spotify search API.', cards);
    const lines = cards.map(({ title, snippet }) => `  - ${title}: ${snippet}`);
    return { output: `Relevant info after searching Spotify:\n${lines.join('\n')}.` };
  }
}
