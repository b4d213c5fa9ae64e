import { phone } from '../../../../phone/ports/phone.ts';
import { LOGS_PATH } from '../../../config/folders.ts';
import { t } from '../../../i18n/translation.ts';
import { tell } from '../../utils/alerts.ts';

const LOG = `${LOGS_PATH}/sd-qnn.log`;

/** Shares the log of the engine for neural processors. */
export async function shareDebugLogs(): Promise<void> {
  const title = t('Error');
  try {
    if (!(await phone.share.isAvailable())) return tell(title, 'Sharing is not available on this device');
    if (!(await phone.files.exists(LOG))) return tell(title, 'Log file does not exist');
    await phone.share.open({ path: `file://${LOG}` });
  } catch (error) {
    tell(title, 'Failed to share log file: {{error}}', { error });
  }
}
