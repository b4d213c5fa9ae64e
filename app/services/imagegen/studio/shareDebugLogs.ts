import { phone } from '../../../../phone/ports/phone.ts';
import { LOGS_PATH } from '../../../config/folders.ts';
import { tell } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';

const LOG = `${LOGS_PATH}/sd-qnn.log`;

/** What the neural processor's engine has written down. */
export async function shareDebugLogs(t: (text: string) => string): Promise<void> {
  const title = t('Error');
  try {
    if (!(await phone.share.isAvailable())) return tell(title, 'Sharing is not available on this device');
    if (!(await phone.files.exists(LOG))) return tell(title, 'Log file does not exist');
    await phone.share.open({ path: `file://${LOG}` });
  } catch (error) {
    tell(title, `Failed to share log file: ${messageOf(error)}`);
  }
}
