import { phone } from '../../../../phone/ports/phone.ts';
import { LLAMACPP_LOG_PATH } from '../../../config/folders.ts';
import { messageOf } from '../../utils/errors.ts';
import type { SessionCore } from './SessionCore.ts';

/** Hands the engine's log of this chat to another app. */
export async function shareReplLog(core: SessionCore): Promise<void> {
  try {
    await phone.share.open({ path: `${LLAMACPP_LOG_PATH}${core.params.sessionId}.log` });
  } catch (error) {
    core.alert('Error', `Failed to share log file: ${messageOf(error)}`);
  }
}
