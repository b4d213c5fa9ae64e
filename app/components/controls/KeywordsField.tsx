import type { ComponentProps } from 'react';
import { t } from '../../i18n/translation.ts';
import { colour } from '../theme/theme.ts';
import { Field } from './Field.tsx';
import { IconButton } from './IconButton.tsx';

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
