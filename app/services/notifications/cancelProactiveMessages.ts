import { phone } from '../../../phone/ports/phone.ts';
import { PROACTIVE_MESSAGE_NOTIF_ID_PREFIX } from './noticeIds.ts';

/** For when messages are read or gone: their notices lead nowhere, also those on show. */
export async function cancelMessageNotices(messageIds: readonly number[]): Promise<void> {
  await Promise.all(messageIds.map((id) => phone.notices.cancel(PROACTIVE_MESSAGE_NOTIF_ID_PREFIX + id)));
}

/** For when all messages are gone. All other notices stay. */
export async function cancelProactiveMessages(): Promise<void> {
  const scheduled = await phone.notices.scheduled();
  const ids = scheduled.map(({ notice }) => notice.id);
  const announced = ids.filter((id) => id.startsWith(PROACTIVE_MESSAGE_NOTIF_ID_PREFIX));
  await Promise.all(announced.map((id) => phone.notices.cancel(id)));
}
