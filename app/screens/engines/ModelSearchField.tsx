/*
 * Lets the user type a model name or pick one from the server's list. The list in `found` decides
 * which control is drawn: while it is empty there is a text field with a search button, and once
 * it has entries a drop-down takes the place of both. Choosing an entry hands it to `onChangeText`
 * and empties the list, which brings back the text field with the chosen name in it. The name
 * itself is held by the parent.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, space } from '../../../design/theme.ts';
import { DropDown } from '../../components/controls/DropDown.tsx';
import { Field } from '../../components/controls/Field.tsx';
import { t } from '../../i18n/translation.ts';
import type { EngineSettings } from '../../services/engines/EngineSettings.ts';
import { searchOpenAIModels } from '../../services/engines/searchOpenAIModels.ts';
import { type FieldInput, PLAIN } from './EndpointForm.tsx';

interface Props extends FieldInput {
  settings: EngineSettings;
  /**
   * `EndpointEditor` passes its draft here, so the search uses the address and key as they are
   * typed, even before they are saved.
   */
  endpoint: { apiEndpoint: string; apiKey: string };
}

/** The name of a model. The user can also choose from the server's list. */
export function ModelSearchField({ settings, endpoint, label, placeholder, value, onChangeText }: Props) {
  const [found, setFound] = useState<string[]>([]);
  const [searching, setSearching] = useState(false);
  // The button is disabled while a search runs, so a second press can't start another. An empty
  // result leaves the text field in place, and the name can still be typed.
  const search = async () => {
    setSearching(true);
    setFound(await searchOpenAIModels(settings, endpoint));
    setSearching(false);
  };
  // Clearing the list is what closes the drop-down; the search button comes back with the text
  // field, so the user can search again.
  const choose = (model: string) => {
    onChangeText(model);
    setFound([]);
  };
  return (
    <View>
      <View style={styles.head}>
        <Text as="strong">{label}</Text>
        {found.length ? null : (
          <IconButton
            icon={searching ? 'ph:hourglass-medium' : 'ph:magnifying-glass'}
            label={t('Search')}
            size={20}
            touchMargin={4}
            color={colour.primary}
            disabled={searching}
            aria-busy={searching}
            onPress={search}
            style={styles.search}
          />
        )}
      </View>
      {found.length ? (
        <DropDown
          label={label}
          options={found.map((id) => ({ label: id, value: id }))}
          value={value}
          onChange={choose}
        />
      ) : (
        <Field aria-label={label} placeholder={placeholder} value={value} onChangeText={onChangeText} {...PLAIN} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  head: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', marginBottom: space.xs },
  search: { width: 36, height: 36, backgroundColor: colour.tint },
});
