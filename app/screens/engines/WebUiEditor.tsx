import { Field } from '../../components/controls/Field.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import type { SDModel } from '../../models/SDModels.ts';
import { lacksAddress } from '../../services/engines/endpoints.ts';
import type { DefaultImageModel, WebUiSetting } from '../../services/imagegen/DefaultImageModel.ts';
import { EditorDialog } from './EditorDialog.tsx';
import { DEFAULT_MODEL, INPUTS, LOCAL_KEY, PLAIN } from './endpointFields.ts';
import { useDraft } from './useDraft.ts';
import { useRequired } from './useRequired.web.ts';

const EMPTY: WebUiSetting = { name: '', apiEndpoint: '', apiKey: '', apiModelName: '' };

/** A secret has one line, in which what belongs there has no room. */
const FIELDS: [field: keyof WebUiSetting, label: string, placeholder: string, hint?: string][] = [
  ['name', 'Name', 'SD WebUI API settings name'],
  ['apiEndpoint', 'Endpoint', 'SD WebUI API endpoint'],
  ['apiKey', 'API Key', '', LOCAL_KEY],
  ['apiModelName', 'Model', DEFAULT_MODEL],
];

const NEW = -1;
const STORED = 0;

interface Props {
  images: DefaultImageModel;
  /** Null while the editor is closed. */
  model: SDModel | 'new' | null;
  onClose: () => void;
}

/** The server that a web UI offers. It stays mounted: a new one starts with what the fields last held. */
export function WebUiEditor({ images, model, onClose }: Props) {
  const { t } = useTranslation();
  const index = model && (model === 'new' ? NEW : STORED);
  const [setting, set, keep] = useDraft(index, EMPTY, (_at, last) => {
    if (!model || model === 'new') return last;
    const { name, apiEndpoint, apiKey = '', apiModelName = '' } = model;
    return { name, apiEndpoint, apiKey, apiModelName };
  });
  const address = useRequired(lacksAddress(setting), t('Please enter SD WebUI API endpoint'));
  const close = () => {
    address.forget();
    onClose();
  };
  const save = () => {
    if (!model || !address.check()) return;
    void images.saveSDWebUIAPISetting(model === 'new' ? crypto.randomUUID() : model.id, setting);
    onClose();
  };
  return (
    <EditorDialog
      icon="ph:plugs-connected"
      title="Edit SD WebUI API Settings"
      index={index}
      onKeep={keep}
      onClose={close}
      onSave={save}
    >
      {FIELDS.map(([field, label, placeholder, hint]) => (
        <Field
          key={field}
          label={t(label)}
          placeholder={t(placeholder)}
          hint={hint && t(hint)}
          value={setting[field]}
          onChangeText={(text) => set({ [field]: text })}
          {...PLAIN}
          {...INPUTS[field]}
          {...(field === 'apiEndpoint' && address.field)}
        />
      ))}
    </EditorDialog>
  );
}
