import { phone } from '../../../phone/ports/phone.ts';
import { tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';

/** Opens an address in the browser or another app. `failure` is the title of the error message. */
export async function openAddress(address: string, failure = 'Error'): Promise<void> {
  await phone.links.open(address).catch((error) => tell(failure, messageOf(error)));
}
