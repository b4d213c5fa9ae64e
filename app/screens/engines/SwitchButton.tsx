import { IconButton } from '../../components/controls/IconButton.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { colour } from '../../components/theme/theme.ts';

/** On the card of what is in use: opens the other choices. `what` tells screen readers which. */
export function SwitchButton({ what, onPress }: { what: string; onPress: () => void }) {
  const { t } = useTranslation();
  return (
    <IconButton
      icon="ph:swap"
      label={`${t('Switch')}: ${what}`}
      size={22}
      color={colour.primary}
      style={{ backgroundColor: colour.tint }}
      onPress={onPress}
    />
  );
}
