import { t } from '../../i18n/translation.ts';
import { Hint } from './Hint.tsx';

/** Explains when background tasks run. */
export function IdleHint() {
  return <Hint>{t("Leave Veyra's window open, even behind others: she does this while no chat is open.")}</Hint>;
}
