import { useTranslation } from '../text/Translation.tsx';
import { Hint } from './Hint.tsx';

/** For whatever happens in the background: when that is. */
export function WhenIdle() {
  const { t } = useTranslation();
  return <Hint>{t("Leave Veyra's window open, even behind others: she does this while no chat is open.")}</Hint>;
}
