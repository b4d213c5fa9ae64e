import { phone } from '../../../../phone/ports/phone.ts';
import { LLAMACPP_LOG_PATH } from '../../../config/folders.ts';
import { messageOf } from '../../utils/errors.ts';
import type { ChatCore } from './ChatCore.ts';

/** Hands the engine's log of this chat to another app. */
export async function shareReplLog(core: ChatCore): Promise<void> {
  try {
    await phone.share.open({ path: `${LLAMACPP_LOG_PATH}${core.sessionId}.log` });
  } catch (error) {
    core.alert('Error', `Failed to share log file: ${messageOf(error)}`);
  }
}
