/*
 * Explains in a section of fixed texts what choosing an own model does, with the plain explanation
 * first and the warnings below it in a different tone. It takes no props and reads no settings.
 */
import { StyleSheet, View } from 'react-native';
import { colour, radius, space } from '../../../design/theme.ts';
import { Hint } from '../../components/layout/Hint.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { t } from '../../i18n/translation.ts';

/**
 * Kept in English and passed to `t` when drawn, like the warnings, so a change of wording here
 * also changes what is looked up for translation.
 */
const OVERRIDES =
  'Select a custom model from your file system. This will override the selected models from Veyra; all characters, scenes, and other features will run on top of your selected model.';
/**
 * Each text is also the React key of its hint, so no two may be equal.
 */
const WARNINGS = [
  'This is an advanced feature: selecting a large model may result in long response times or crashes.',
  "IMPORTANT: on Android, due to device API limitations, your selected model is copied to Veyra's local directory before use. You can delete your selected file to free up space, otherwise your models will take DOUBLE the space.",
];

export function HowItWorks() {
  return (
    <Section title={t('How it works')}>
      <View style={styles.panel}>
        <Hint>{t(OVERRIDES)}</Hint>
        {WARNINGS.map((warning) => (
          <Hint key={warning} tone="warning">
            {t(warning)}
          </Hint>
        ))}
      </View>
    </Section>
  );
}

const styles = StyleSheet.create({
  panel: { gap: space.m, padding: space.l, borderRadius: radius.l, backgroundColor: colour.glass },
});
