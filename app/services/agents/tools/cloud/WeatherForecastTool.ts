/*
 * Fetches the daily forecast for the user's position and reports a single day of it to the model.
 * The day comes from the time the chat speaks of, or is today if none is found.
 */
import { format } from 'date-fns';
import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { findRecentTime } from '../findRecentTime.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { askVeyraCloud, requireVeyraCloud } from './askVeyraCloud.ts';
import { findPosition } from './findPosition.ts';

interface Forecast {
  daily?: { date: string; temp_c: number; summary: string }[];
}

export class WeatherForecastTool extends Tool {
  protected readonly errorPrefix = 'WeatherForecastTool';

  protected async run({ context, progress }: ToolStep): Promise<ToolResult> {
    requireVeyraCloud();
    const position = await findPosition();
    progress(t('Making web request to {{address}}...', { address: 'Weather API' }));
    const { daily = [] } = (await askVeyraCloud('weather-forecast', position, 'Weather API', context)) as Forecast;
    const wanted = (await findRecentTime(context))?.start ?? new Date();
    // Formats in local time, so that the day is the one on the user's clock. A day outside the
    // forecast, such as 5 May in early January, gets the first one listed.
    const day = daily.find(({ date }) => date === format(wanted, 'yyyy-MM-dd')) ?? daily[0];
    // Reached only if the list is empty or absent.
    if (!day) throw new Error('Weather API response is missing daily forecast data.');
    progress(t('Obtained results from {{address}}.', { address: 'Weather API' }));
    const lines = [
      "Place: {{user}}'s own location, no other one",
      `Date: ${day.date}`,
      `Temperature: ${day.temp_c}`,
      `Condition: ${day.summary}`,
    ];
    return { output: ['Relevant info after searching Weather API:', ...lines.map((line) => `  - ${line}`)].join('\n') };
  }
}
