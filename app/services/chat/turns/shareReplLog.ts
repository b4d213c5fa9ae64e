import { phone } from '../../../../phone/ports/phone.ts';
import { LLAMACPP_LOG_PATH } from '../../../config/folders.ts';
import { tell } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';

/** Hands the engine's log of a chat to another app. Never fails: the user is told. */
export async function shareReplLog(sessionId: string, translate = (text: string) => text): Promise<void> {
  try {
    await phone.share.open({ path: `${LLAMACPP_LOG_PATH}${sessionId}.log` });
  } catch (error) {
    tell(translate('Error'), `Failed to share log file: ${messageOf(error)}`);
  }
}
