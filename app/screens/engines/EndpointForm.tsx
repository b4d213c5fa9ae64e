import type { ReactNode } from 'react';
import type { TextInputProps } from 'react-native';
import { Field } from '../../components/controls/Field.tsx';
import { t } from '../../i18n/translation.ts';
import { lacksAddress } from '../../services/engines/endpoints.ts';
import { EditorDialog } from './EditorDialog.tsx';
import { useRequired } from './useRequired.web.ts';

export const DEFAULT_MODEL = 'Leave blank to use default model';
/** Too long for the single line of a password field, so it stands below. */
export const API_KEY_HINT = 'If you are using a local API, you can leave this blank';

/** For addresses, keys and names of models. */
export const PLAIN: TextInputProps = { autoCapitalize: 'none', autoCorrect: false, spellCheck: false };

/** Special properties of single fields. */
const INPUTS: Record<string, TextInputProps> = {
  // Wraps long addresses and the placeholder.
  apiEndpoint: { multiline: true, blurOnSubmit: true, style: { minHeight: 48 } },
  apiKey: { secureTextEntry: true, autoComplete: 'off', style: { textOverflow: 'ellipsis' } },
  extraJson: { multiline: true },
};

export type EndpointField<Entry> = [field: keyof Entry & string, label: string, placeholder: string, hint?: string];

export interface FieldInput {
  label: string;
  placeholder: string;
  value: string;
  onChangeText: (text: string) => void;
}

interface Props<Entry> {
  title: string;
  /** Index of the entry in its list; -1 for a new one, null while the dialog is closed. */
  index: number | null;
  entry: Entry;
  fields: readonly EndpointField<Entry>[];
  /** The error for an empty address. */
  missing: string;
  onChange: (changes: Partial<Entry>) => void;
  onSave: (index: number) => void;
  onDelete?: (index: number) => void;
  onKeep: () => void;
  onClose: () => void;
  /** Draws special fields, and returns undefined for the others. */
  drawField?: (field: string, input: FieldInput) => ReactNode | undefined;
}

/** The fields of a server. It can't be saved without an address, if it has that field. */
export function EndpointForm<Entry extends object>(props: Props<Entry>) {
  const { title, index, entry, fields, missing, onChange, onSave, onDelete, onKeep, onClose, drawField } = props;
  const typed = 'apiEndpoint' in entry ? String(entry.apiEndpoint) : '';
  const problem = typed.trim() ? 'It must begin with http:// or https://' : missing;
  const address = useRequired(lacksAddress(entry), t(problem));
  const close = () => {
    address.forget();
    onClose();
  };
  return (
    <EditorDialog
      icon="ph:plugs-connected"
      title={title}
      index={index}
      onKeep={onKeep}
      onClose={close}
      onSave={(at) => {
        if (!address.check()) return;
        onSave(at);
        onClose();
      }}
      onDelete={onDelete}
    >
      {fields.map(([field, label, placeholder, hint]) => {
        const input = {
          label: t(label),
          placeholder: t(placeholder),
          value: String(entry[field] ?? ''),
          onChangeText: (text: string) => onChange({ [field]: text } as Partial<Entry>),
        };
        return (
          drawField?.(field, input) ?? (
            <Field
              key={field}
              {...input}
              hint={hint && t(hint)}
              {...PLAIN}
              {...INPUTS[field]}
              {...(field === 'apiEndpoint' && address.field)}
            />
          )
        );
      })}
    </EditorDialog>
  );
}
