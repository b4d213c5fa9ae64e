import { StyleSheet, View } from 'react-native';
import { Text } from '../../../design/Text.tsx';
import { space } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { AdvancedOptions } from './AdvancedOptions.tsx';
import { Field } from './Field.tsx';

interface Props {
  /** See `AdvancedOptions`. */
  of: object;
  template: string;
  onChangeText: (template: string) => void;
  /** The complete prompt for the model. */
  preview: string;
}

/** Edits the template of a prompt. It is an advanced option. */
export function PromptTemplate({ of, template, onChangeText, preview }: Props) {
  return (
    <AdvancedOptions of={of}>
      <View style={styles.parts}>
        <Field multiline label={t('Prompt')} value={template} onChangeText={onChangeText} />
        <Text as="small">{`${t('Prompt preview:')}\n${preview}`}</Text>
      </View>
    </AdvancedOptions>
  );
}

const styles = StyleSheet.create({ parts: { gap: space.s } });
