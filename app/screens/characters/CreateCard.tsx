import { Card } from '../../components/layout/Card.tsx';
import { t } from '../../i18n/translation.ts';

/** A card to create a character. */
export const CreateCard = ({ onPress }: { onPress: () => void }) => (
  <Card half adds lead="ph:plus" title={t('Create a character')} onPress={onPress} />
);
