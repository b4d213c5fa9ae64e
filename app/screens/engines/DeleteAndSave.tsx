/*
 * Draws the two buttons and passes each press straight on, without asking or closing anything;
 * `save` is translated here, so callers hand over the untranslated text.
 */
import { Button } from '../../components/controls/Button.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';

/** The foot of an editor. */
export function DeleteAndSave({
  save = 'Save',
  onDelete,
  onSave,
}: {
  save?: string;
  onDelete: () => void;
  onSave: () => void;
}) {
  const { t } = useTranslation();
  return (
    <>
      <Button kind="quiet" share onPress={onDelete}>
        {t('Delete')}
      </Button>
      <Button share onPress={onSave}>
        {t(save)}
      </Button>
    </>
  );
}
