import { View } from 'react-native';
import { useStore } from 'zustand';
import type { TypedSetting } from '../../services/settings/TypedSetting.ts';
import type { UserSettings } from '../../services/settings/UserSettingKey.ts';
import { Help } from '../layout/Help.tsx';
import { useTranslation } from '../text/Translation.tsx';
import { NumberRow } from './NumberRow.tsx';

interface Props {
  setting: Pick<TypedSetting<keyof UserSettings>, 'state' | 'change'>;
  label: string;
  help: string;
}

/** A row of a group for a setting that is a number. */
export function NumberSetting({ setting, label, help }: Props) {
  const { t } = useTranslation();
  const { text, error } = useStore(setting.state);
  return (
    <View>
      <NumberRow label={label} value={text} error={error && t(error)} onChangeText={(typed) => setting.change(typed)} />
      <Help>{help}</Help>
    </View>
  );
}
