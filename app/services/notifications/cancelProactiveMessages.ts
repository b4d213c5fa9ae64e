import { phone } from '../../../phone/ports/phone.ts';
import { PROACTIVE_MESSAGE_NOTIF_ID_PREFIX } from './noticeIds.ts';

/** For when the messages are gone that the notices would announce. All other notices stay. */
export async function cancelProactiveMessages(): Promise<void> {
  const scheduled = await phone.notices.scheduled();
  const ids = scheduled.map(({ notice }) => notice.id);
  const announced = ids.filter((id) => id.startsWith(PROACTIVE_MESSAGE_NOTIF_ID_PREFIX));
  await Promise.all(announced.map((id) => phone.notices.cancel(id)));
}
