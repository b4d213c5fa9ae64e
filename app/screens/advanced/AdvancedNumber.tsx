import type { ReactNode } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { NumberRow } from '../../components/controls/NumberRow.tsx';
import { Help } from '../../components/layout/Help.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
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
  const { t } = useTranslation();
  const value = useStore(settings.state, ({ values }) => values[name]);
  const error = useStore(settings.state, ({ errors }) => errors[name]);
  const [label, ...help] = NUMBER_TEXTS[name];
  return (
    <View>
      <NumberRow
        label={t(label)}
        value={value}
        error={error && t(error)}
        onChangeText={(text) => settings.change({ [name]: text })}
      />
      <Help>{help.map((piece) => t(piece)).join('\n\n')}</Help>
      {children}
    </View>
  );
}
