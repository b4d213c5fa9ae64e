import { phone } from '../../../phone/ports/phone.ts';
import { tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';

/** In the browser, the mail app or whatever else opens it. A failure is told under the title. */
export async function openAddress(address: string, failure = 'Error'): Promise<void> {
  await phone.links.open(address).catch((error) => tell(failure, messageOf(error)));
}
