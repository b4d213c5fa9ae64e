import { IconButton } from '../../../design/IconButton.tsx';
import { colour } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';

/** On the card of an entry; `what` names the entry to screen readers. */
export function EditButton({ what, onPress }: { what: string; onPress: () => void }) {
  return (
    <IconButton
      icon="ph:pencil-simple"
      label={`${t('Edit')}: ${what}`}
      size={20}
      color={colour.secondaryText}
      onPress={onPress}
    />
  );
}
