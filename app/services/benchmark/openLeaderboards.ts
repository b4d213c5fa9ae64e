import { phone } from '../../../phone/ports/phone.ts';
import { BENCHMARK_RESULTS_URL } from '../../config/services.ts';
import { LinkService } from '../links/LinkService.ts';
import { messageOf } from '../utils/errors.ts';

/** What others have shared, in the browser. `t` translates. */
export async function openLeaderboards(t: (text: string) => string): Promise<void> {
  try {
    if (!BENCHMARK_RESULTS_URL) throw new Error(t('No page with the results of others is set up.'));
    await LinkService.openLink(BENCHMARK_RESULTS_URL);
  } catch (error) {
    await phone.alerts.show(t('Leaderboards'), messageOf(error));
  }
}
