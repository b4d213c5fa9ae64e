import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { Field } from '../../components/controls/Field.tsx';
import { Press } from '../../components/controls/Press.tsx';
import { Text } from '../../components/text/Text.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { colour } from '../../components/theme/theme.ts';
import type { EndpointKind, Endpoints, EngineSettings } from '../../services/engines/EngineSettings.ts';
import { deleteEndpoint, ENDPOINT_KINDS, lacksAddress, saveEndpoint } from '../../services/engines/endpoints.ts';
import { EditorDialog } from './EditorDialog.tsx';
import { DEFAULT_MODEL, INPUTS, LOCAL_KEY, PLAIN } from './endpointFields.ts';
import { ModelSearchField } from './ModelSearchField.tsx';
import { useDraft } from './useDraft.ts';
import { useRequired } from './useRequired.web.ts';

const EXTRA_JSON =
  'Any extra JSON settings to pass to the API (e.g. {"temperature": 0.7}) - this should be a valid JSON object, and it will be merged with the request sent to your OpenAI endpoint.';

interface Form<Entry> {
  title: string;
  empty: Entry;
  fields: [field: keyof Entry & string, label: string, placeholder: string][];
}

const FORMS: { [Kind in EndpointKind]: Form<Endpoints[Kind]> } = {
  openai: {
    title: 'Edit OpenAI API Settings',
    empty: { title: '', apiEndpoint: '', apiKey: '', openAIModel: '', extraJson: '' },
    fields: [
      ['title', 'Name', 'OpenAI API settings name'],
      ['apiEndpoint', 'Endpoint', 'OpenAI API Endpoint (usually ends with /v1/chat/completion)'],
      ['apiKey', 'API Key', LOCAL_KEY],
      ['openAIModel', 'Model', DEFAULT_MODEL],
      ['extraJson', 'Extra JSON', EXTRA_JSON],
    ],
  },
  claude: {
    title: 'Edit Claude API Settings',
    empty: { title: '', apiEndpoint: '', apiKey: '', claudeModel: '' },
    fields: [
      ['title', 'Name', 'Claude API settings name'],
      ['apiEndpoint', 'Endpoint', 'Claude API Endpoint'],
      ['apiKey', 'API Key', LOCAL_KEY],
      ['claudeModel', 'Model', DEFAULT_MODEL],
    ],
  },
  cohere: {
    title: 'Edit Cohere API Settings',
    empty: { title: '', apiKey: '', cohereModel: '' },
    fields: [
      ['title', 'Name', 'Cohere API settings name'],
      ['apiKey', 'API Key', 'Your Cohere API key'],
      ['cohereModel', 'Model', DEFAULT_MODEL],
    ],
  },
};

interface Props<Kind extends EndpointKind> {
  settings: EngineSettings;
  kind: Kind;
  /** The entry's place in its list; -1 for a new one, null while the editor is closed. */
  index: number | null;
  onClose: () => void;
}

/** It stays mounted: a new entry starts with what the fields last held. */
export function EndpointEditor<Kind extends EndpointKind>({ settings, kind, index, onClose }: Props<Kind>) {
  const { t } = useTranslation();
  const { title, empty, fields } = FORMS[kind];
  const [entry, set, keep] = useDraft(index, empty, (at, last) => {
    const stored = settings.now.endpoints[kind][at];
    return stored ? { ...empty, ...stored } : last;
  });
  const [advanced, setAdvanced] = useState(false);
  const address = useRequired(lacksAddress(entry), t(`Please enter ${ENDPOINT_KINDS[kind].name} API Endpoint`));
  const close = () => {
    address.forget();
    onClose();
  };
  const save = (at: number) => {
    if (!address.check()) return;
    void saveEndpoint(settings, kind, at, entry);
    onClose();
  };

  return (
    <EditorDialog
      icon="ph:plugs-connected"
      title={title}
      index={index}
      onKeep={keep}
      onClose={close}
      onSave={save}
      onDelete={(at) => void deleteEndpoint(settings, kind, at)}
    >
      {fields.map(([field, label, placeholder]) => {
        const input = {
          label: t(label),
          placeholder: t(placeholder),
          value: String(entry[field] ?? ''),
          onChangeText: (text: string) => set({ [field]: text } as Partial<typeof entry>),
        };
        if (field === 'openAIModel') {
          const endpoint = entry as Endpoints['openai'];
          return <ModelSearchField key={field} settings={settings} endpoint={endpoint} {...input} />;
        }
        if (field === 'extraJson' && !advanced) {
          return <AdvancedLink key={field} onPress={() => setAdvanced(true)} />;
        }
        // A secret has one line, which this would not fit in.
        const words = placeholder === LOCAL_KEY ? { placeholder: '', hint: t(placeholder) } : {};
        const required = field === 'apiEndpoint' ? address.field : {};
        return <Field key={field} {...input} {...PLAIN} {...INPUTS[field]} {...words} {...required} />;
      })}
    </EditorDialog>
  );
}

function AdvancedLink({ onPress }: { onPress: () => void }) {
  const { t } = useTranslation();
  return (
    <Press role="link" onPress={onPress} style={styles.link}>
      <Text as="strong" style={styles.linkText}>
        {t('Show Advanced Settings')}
      </Text>
    </Press>
  );
}

const styles = StyleSheet.create({
  link: { alignSelf: 'flex-start', minHeight: 36, justifyContent: 'center' },
  linkText: { color: colour.link, textDecorationLine: 'underline' },
});
