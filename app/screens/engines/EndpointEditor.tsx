/*
 * Edits one server entry of a given kind, using a table of forms to choose the title, the blank
 * entry and the fields. `useDraft` holds what is typed, `EndpointForm` draws it and checks the
 * address, and `drawField` steps in for the two fields that need more than a text input. Nothing
 * reaches the settings until the form calls `onSave` or `onDelete` with the index of the entry.
 * Neither call is awaited, so the dialog closes while they are still running.
 */
import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import type { EndpointKind, Endpoints, EngineSettings } from '../../services/engines/EngineSettings.ts';
import { deleteEndpoint, ENDPOINT_KINDS, saveEndpoint } from '../../services/engines/endpoints.ts';
import { API_KEY_HINT, DEFAULT_MODEL, type EndpointField, EndpointForm, type FieldInput } from './EndpointForm.tsx';
import { ModelSearchField } from './ModelSearchField.tsx';
import { useDraft } from './useDraft.ts';

const EXTRA_JSON =
  'Any extra JSON settings to pass to the API (e.g. {"temperature": 0.7}) - this should be a valid JSON object, and it will be merged with the request sent to your OpenAI endpoint.';

interface Form<Entry> {
  title: string;
  /**
   * Its keys matter as well as its values: `EndpointForm` looks for `apiEndpoint` in the entry,
   * and the Cohere form leaves that key out because it has no such field.
   */
  empty: Entry;
  /**
   * Drawn from top to bottom in this order.
   */
  fields: EndpointField<Entry>[];
}

/**
 * The mapped type ties each kind to its own entry type, so a new kind doesn't compile until it has
 * a form, and a field name must be a key of that entry. The texts are stored untranslated and go
 * through `t` when they are drawn.
 */
const FORMS: { [Kind in EndpointKind]: Form<Endpoints[Kind]> } = {
  openai: {
    title: 'Edit OpenAI API Settings',
    empty: { title: '', apiEndpoint: '', apiKey: '', openAIModel: '', extraJson: '' },
    fields: [
      ['title', 'Name', 'OpenAI API settings name'],
      ['apiEndpoint', 'Endpoint', 'OpenAI API Endpoint (usually ends with /v1/chat/completions)'],
      ['apiKey', 'API Key', '', API_KEY_HINT],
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
      ['apiKey', 'API Key', '', API_KEY_HINT],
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
  /** Index of the entry in its list; -1 for a new one, null while the editor is closed. */
  index: number | null;
  onClose: () => void;
}

/**
 * Keep it mounted: a new entry begins with the last content of the fields, but no server gets the key of another, or its
 * JSON, which is hidden at first.
 */
export function EndpointEditor<Kind extends EndpointKind>({ settings, kind, index, onClose }: Props<Kind>) {
  const { title, empty, fields } = FORMS[kind];
  const [entry, set, keep] = useDraft(index, empty, (at, last) => {
    // A new entry has index -1, where an array holds nothing, so it takes the second branch. A
    // stored entry is laid over `empty`, so a field that it lacks still gets a value. The `in`
    // check keeps `extraJson` out of kinds that don't have it: spreading `false` adds no key.
    const stored = settings.now.endpoints[kind][at];
    return stored ? { ...empty, ...stored } : { ...last, apiKey: '', ...('extraJson' in last && { extraJson: '' }) };
  });
  // Belongs to the editor and not to the entry, so once the JSON field is shown it stays shown for
  // later entries while the editor is mounted.
  const [advanced, setAdvanced] = useState(false);
  // Returning undefined makes `EndpointForm` fall back to its plain field. The elements need a
  // `key` because the form puts them into a mapped list. The cast holds because only the OpenAI
  // form has a field called `openAIModel`.
  const drawField = (field: string, input: FieldInput) => {
    if (field === 'openAIModel') {
      return <ModelSearchField key={field} settings={settings} endpoint={entry as Endpoints['openai']} {...input} />;
    }
    if (field === 'extraJson' && !advanced) return <AdvancedLink key={field} onPress={() => setAdvanced(true)} />;
  };
  return (
    <EndpointForm
      title={title}
      index={index}
      entry={entry}
      fields={fields}
      missing={`Please enter ${ENDPOINT_KINDS[kind].name} API Endpoint`}
      onChange={set}
      onSave={(at) => void saveEndpoint(settings, kind, at, entry)}
      onDelete={(at) => void deleteEndpoint(settings, kind, at)}
      onKeep={keep}
      onClose={onClose}
      drawField={drawField}
    />
  );
}

function AdvancedLink({ onPress }: { onPress: () => void }) {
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
