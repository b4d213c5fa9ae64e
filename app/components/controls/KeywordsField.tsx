import type { ComponentProps } from 'react';
import { IconButton } from '../../../design/IconButton.tsx';
import { colour } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { Field } from './Field.tsx';

interface Props extends ComponentProps<typeof Field> {
  /** Inserts random keywords. */
  onDice: () => void;
}

/** A field for keywords, from which the model writes a text. */
export const KeywordsField = ({ onDice, ...field }: Props) => (
  <Field
    multiline
    {...field}
    buttons={
      <IconButton
        icon="ph:dice-five"
        label={t('Random keywords')}
        color={colour.primary}
        onPress={onDice}
        style={{ backgroundColor: colour.tint }}
      />
    }
  />
);
