/*
 * Joins one numeric field of the advanced settings with its translated texts, so that a screen
 * only has to name the field.
 */
import type { ReactNode } from 'react';
import { FormNumber } from '../../components/controls/FormNumber.tsx';
import { t } from '../../i18n/translation.ts';
import type { AdvancedSettings } from '../../services/advanced/AdvancedSettings.ts';
import type { NumberFieldName } from '../../services/advanced/numberFields.ts';
import { NUMBER_TEXTS } from './helpTexts.ts';

interface Props {
  settings: AdvancedSettings;
  name: NumberFieldName;
  /** Warnings below the help text. */
  children?: ReactNode;
}

export function AdvancedNumber({ settings, name, children }: Props) {
  // The first text is the label, the others are paragraphs of help: ['A', 'B', 'C'] gives the
  // label A and the help "B\n\nC".
  const [label, ...help] = NUMBER_TEXTS[name];
  return (
    <FormNumber form={settings} name={name} label={t(label)} help={help.map((piece) => t(piece)).join('\n\n')}>
      {children}
    </FormNumber>
  );
}
