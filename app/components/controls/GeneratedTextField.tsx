import type { ComponentProps } from 'react';
import { IconButton } from '../../../design/IconButton.tsx';
import { colour } from '../../../design/theme.ts';
import { Field } from './Field.tsx';
import { SummariseButton } from './SummariseButton.tsx';

interface Props extends ComponentProps<typeof Field> {
  value: string;
  onChangeText: (text: string) => void;
  /** Label of the star button. */
  writeLabel: string;
  onWrite: () => void;
}

/** A multiline field whose text can be generated and summarised. */
export const GeneratedTextField = ({ writeLabel, onWrite, ...field }: Props) => (
  <Field
    multiline
    {...field}
    buttons={
      <>
        <IconButton
          icon="ph:star-four-fill"
          label={writeLabel}
          color={colour.primary}
          onPress={onWrite}
          style={{ backgroundColor: colour.tint }}
        />
        <SummariseButton text={field.value} onSummary={field.onChangeText} />
      </>
    }
  />
);
