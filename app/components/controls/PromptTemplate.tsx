import { StyleSheet, View } from 'react-native';
import { Text } from '../text/Text.tsx';
import { useTranslation } from '../text/Translation.tsx';
import { space } from '../theme/theme.ts';
import { AdvancedPart } from './AdvancedPart.tsx';
import { Field } from './Field.tsx';

interface Props {
  /** The writer, which outlives its sheet. */
  of: object;
  template: string;
  onChangeText: (template: string) => void;
  /** What the model gets. */
  preview: string;
}

/** What a model is asked, for the few who want to ask otherwise. */
export function PromptTemplate({ of, template, onChangeText, preview }: Props) {
  const { t } = useTranslation();
  return (
    <AdvancedPart of={of}>
      <View style={styles.parts}>
        <Field multiline label={t('Prompt')} value={template} onChangeText={onChangeText} />
        <Text as="small">{`${t('Prompt preview:')}\n${preview}`}</Text>
      </View>
    </AdvancedPart>
  );
}

const styles = StyleSheet.create({ parts: { gap: space.s } });
