import { phone } from '../../../phone/ports/phone.ts';
import { PROACTIVE_MESSAGE_NOTIF_ID_PREFIX } from './noticeIds.ts';

/** Cancels the notifications of messages that were read or deleted, also visible ones. */
export async function cancelMessageNotices(messageIds: readonly number[]): Promise<void> {
  await Promise.all(messageIds.map((id) => phone.notices.cancel(PROACTIVE_MESSAGE_NOTIF_ID_PREFIX + id)));
}

/** Cancels the notifications of all proactive messages. */
export async function cancelProactiveMessages(): Promise<void> {
  const scheduled = await phone.notices.scheduled();
  const ids = scheduled.map(({ notice }) => notice.id);
  const announced = ids.filter((id) => id.startsWith(PROACTIVE_MESSAGE_NOTIF_ID_PREFIX));
  await Promise.all(announced.map((id) => phone.notices.cancel(id)));
}
