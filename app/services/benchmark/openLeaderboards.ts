/*
 * Hands the results page to the link service and shows a missing address or a failed opening as an
 * alert, so the returned promise doesn't reject for either.
 */
import { BENCHMARK_RESULTS_URL } from '../../config/services.ts';
import { LinkService } from '../links/LinkService.ts';
import { tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';

/** Opens the results of other users in the browser. */
export async function openLeaderboards(): Promise<void> {
  try {
    if (!BENCHMARK_RESULTS_URL) throw new Error('No page with the results of others is set up.');
    await LinkService.openLink(BENCHMARK_RESULTS_URL);
  } catch (error) {
    tell('Leaderboards', messageOf(error));
  }
}
