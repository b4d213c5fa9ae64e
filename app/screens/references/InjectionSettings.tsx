/*
 * Edits the limits and the surrounding text for document excerpts that are added to messages. One
 * ReferenceSettings object is created per mount, loaded in an effect and handed to all the
 * controls, which makes it their shared state. The number fields get it as a form together with
 * the name of their setting, while the text fields read and change it directly. The preview reads
 * the same values, so it follows what is typed.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Text } from '../../../design/Text.tsx';
import { space } from '../../../design/theme.ts';
import { Field } from '../../components/controls/Field.tsx';
import { FormNumber } from '../../components/controls/FormNumber.tsx';
import { Group } from '../../components/layout/Group.tsx';
import { Help } from '../../components/layout/Help.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { t } from '../../i18n/translation.ts';
import { ReferenceSettings } from '../../services/references/library/ReferenceSettings.ts';

/**
 * This and the other help texts are handed to t as they stand, so a translation is tied to the
 * exact wording here.
 */
const MAXIMUM_INJECTIONS =
  'Configure the maximum number of lorebook entries to inject per message. More may increase the amount of relevant information, however may cause more hallucinations.';
const THRESHOLD =
  'Configure the character threshold for when documents added during chat should be summarised or injected wholly. Documents with characters lower than this setting will be wholly injected in the context.';
const PREFIX = 'Configure the prefix to be used when injecting lorebook entries into messages.';
const SUFFIX = 'Configure the suffix to be used when injecting lorebook entries into messages.';

/** How much text of documents is added to a message, and what stands around it. */
export function InjectionSettings() {
  const [settings] = useState(() => new ReferenceSettings());
  // The first render happens before loading has finished, so the controls initially show the
  // values that the new object starts with.
  useEffect(() => void settings.load(), [settings]);
  return (
    <View style={styles.settings}>
      <Section title={t('Settings')}>
        <Group>
          <FormNumber
            form={settings}
            name="maxInjections"
            label={t('Max Number of Reference Injections')}
            help={t(MAXIMUM_INJECTIONS)}
          />
          <FormNumber
            form={settings}
            name="summaryThreshold"
            label={t('Reference Summary Threshold')}
            help={t(THRESHOLD)}
          />
          <TextSetting settings={settings} name="prefix" label={t('References Injection Prefix')} help={t(PREFIX)} />
          <TextSetting settings={settings} name="suffix" label={t('Reference Injection Suffix')} help={t(SUFFIX)} />
          <Preview settings={settings} />
        </Group>
      </Section>
    </View>
  );
}

interface TextSettingProps {
  settings: ReferenceSettings;
  /**
   * Serves both as the key to read and as the key to change. The narrow type keeps numeric
   * settings out of this text field.
   */
  name: 'prefix' | 'suffix';
  label: string;
  help: string;
}

/**
 * Used for settings in which line breaks can matter, hence the multiline field. The text is passed
 * on exactly as typed, without trimming.
 */
function TextSetting({ settings, name, label, help }: TextSettingProps) {
  // Selects a single string, so typing in the prefix field does not redraw the suffix field.
  const value = useStore(settings.state, ({ values }) => values[name]);
  return (
    <View style={styles.text}>
      <Field label={label} value={value} multiline onChangeText={(text) => settings.change({ [name]: text })} />
      <Help>{help}</Help>
    </View>
  );
}

/** An example of a message with a document's text. */
function Preview({ settings }: { settings: ReferenceSettings }) {
  // Joins the parts without adding a space or a line break. With "[" as prefix and "]" as suffix
  // it reads "[Reference content here]Your input message", so any separation has to be part of the
  // prefix or suffix itself.
  const { prefix, suffix } = useStore(settings.state, ({ values }) => values);
  return (
    <View style={styles.text}>
      <Text as="strong">{t('Injection Preview:')}</Text>
      <Text as="note">
        {prefix}
        <Text as="note" style={styles.sample}>
          {t('Reference content here')}
        </Text>
        {suffix}
        <Text as="note" style={styles.sample}>
          {t('Your input message')}
        </Text>
      </Text>
    </View>
  );
}

/**
 * Italics set the two placeholder texts apart from the user's own prefix and suffix, which would
 * otherwise run together in the preview.
 */
const styles = StyleSheet.create({
  settings: { marginTop: 28 },
  text: { gap: space.s, paddingVertical: space.s },
  sample: { fontStyle: 'italic' },
});
