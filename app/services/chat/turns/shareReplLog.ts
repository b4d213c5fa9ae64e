import { phone } from '../../../../phone/ports/phone.ts';
import { LLAMACPP_LOG_PATH } from '../../../config/folders.ts';
import { tell } from '../../utils/alerts.ts';

/** Shares the engine's log of a chat with another app. Never fails: the user is told. */
export async function shareReplLog(sessionId: string): Promise<void> {
  try {
    await phone.share.open({ path: `${LLAMACPP_LOG_PATH}${sessionId}.log` });
  } catch (error) {
    tell('Error', 'Failed to share log file: {{error}}', { error });
  }
}
