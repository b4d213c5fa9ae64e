import type { ReactNode } from 'react';
import { View } from 'react-native';
import { type StoreApi, useStore } from 'zustand';
import { t } from '../../i18n/translation.ts';
import { Help } from '../layout/Help.tsx';
import { NumberRow } from './NumberRow.tsx';

interface State<Name extends string> {
  values: Record<Name, string>;
  errors: Partial<Record<Name, string>>;
}

interface Props<Name extends string> {
  /** A `SettingsForm`. */
  form: {
    state: Pick<StoreApi<State<Name>>, 'getState' | 'getInitialState' | 'subscribe'>;
    change(values: Record<Name, string>): void;
  };
  name: Name;
  label: string;
  help?: string;
  children?: ReactNode;
}

/** A number field of a form, for use in a `Group`. */
export function FormNumber<Name extends string>({ form, name, label, help, children }: Props<Name>) {
  const value = useStore(form.state, ({ values }) => values[name]);
  const error = useStore(form.state, ({ errors }) => errors[name]);
  return (
    <View>
      <NumberRow
        label={label}
        value={value}
        error={error && t(error)}
        onChangeText={(text) => form.change({ [name]: text } as Record<Name, string>)}
      />
      {help ? <Help>{help}</Help> : null}
      {children}
    </View>
  );
}
