import type { SDModel } from '../../models/SDModels.ts';
import type { DefaultImageModel, WebUiSetting } from '../../services/imagegen/DefaultImageModel.ts';
import { API_KEY_HINT, DEFAULT_MODEL, type EndpointField, EndpointForm } from './EndpointForm.tsx';
import { useDraft } from './useDraft.ts';

const EMPTY: WebUiSetting = { name: '', apiEndpoint: '', apiKey: '', apiModelName: '' };

const FIELDS: EndpointField<WebUiSetting>[] = [
  ['name', 'Name', 'SD WebUI API settings name'],
  ['apiEndpoint', 'Endpoint', 'Such as http://127.0.0.1:7860/sdapi/v1/txt2img'],
  ['apiKey', 'API Key', '', API_KEY_HINT],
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

/** Keep it mounted: a new entry begins with the last content of the fields, but no server gets the key of another. */
export function WebUiEditor({ images, model, onClose }: Props) {
  const index = model && (model === 'new' ? NEW : STORED);
  const [setting, set, keep] = useDraft(index, EMPTY, (_at, last) => {
    if (!model || model === 'new') return { ...last, apiKey: '' };
    const { name, apiEndpoint, apiKey = '', apiModelName = '' } = model;
    return { name, apiEndpoint, apiKey, apiModelName };
  });
  return (
    <EndpointForm
      title="Edit SD WebUI API Settings"
      index={index}
      entry={setting}
      fields={FIELDS}
      missing="Please enter SD WebUI API endpoint"
      onChange={set}
      onSave={() => {
        if (model) void images.saveSDWebUIAPISetting(model === 'new' ? crypto.randomUUID() : model.id, setting);
      }}
      onKeep={keep}
      onClose={onClose}
    />
  );
}
