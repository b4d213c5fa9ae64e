import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Field } from '../../components/controls/Field.tsx';
import { NumberSetting } from '../../components/controls/NumberSetting.tsx';
import { Group } from '../../components/layout/Group.tsx';
import { Help } from '../../components/layout/Help.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { Text } from '../../components/text/Text.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { space } from '../../components/theme/theme.ts';
import { ReferenceSettings } from '../../services/references/library/ReferenceSettings.ts';

const MAXIMUM_INJECTIONS =
  'Configure the maximum number of lorebook entries to inject per message. More may increase the amount of relevant information, however may cause more hallucinations.';
const THRESHOLD =
  'Configure the character threshold for when documents added during chat should be summarised or injected wholly. Documents with characters lower than this setting will be wholly injected in the context.';
const PREFIX = 'Configure the prefix to be used when injecting lorebook entries into messages.';
const SUFFIX = 'Configure the suffix to be used when injecting lorebook entries into messages.';

/** How much text of documents is added to a message, and what stands around it. */
export function InjectionSettings() {
  const { t } = useTranslation();
  const [settings] = useState(() => new ReferenceSettings());
  useEffect(() => void settings.load(), [settings]);
  const { maxInjections, summaryThreshold, prefix, suffix } = settings;
  return (
    <View style={styles.settings}>
      <Section title={t('Settings')}>
        <Group>
          <NumberSetting
            setting={maxInjections}
            label={t('Max Number of Reference Injections')}
            help={t(MAXIMUM_INJECTIONS)}
          />
          <NumberSetting setting={summaryThreshold} label={t('Reference Summary Threshold')} help={t(THRESHOLD)} />
          <TextSetting setting={prefix} label={t('References Injection Prefix')} help={t(PREFIX)} />
          <TextSetting setting={suffix} label={t('Reference Injection Suffix')} help={t(SUFFIX)} />
          <Preview settings={settings} />
        </Group>
      </Section>
    </View>
  );
}

interface TextSettingProps {
  setting: ReferenceSettings['prefix' | 'suffix'];
  label: string;
  help: string;
}

function TextSetting({ setting, label, help }: TextSettingProps) {
  const { text } = useStore(setting.state);
  return (
    <View style={styles.text}>
      <Field label={label} value={text} multiline onChangeText={(typed) => setting.change(typed)} />
      <Help>{help}</Help>
    </View>
  );
}

/** An example of a message with a document's text. */
function Preview({ settings: { prefix, suffix } }: { settings: ReferenceSettings }) {
  const { t } = useTranslation();
  const before = useStore(prefix.state, ({ text }) => text);
  const after = useStore(suffix.state, ({ text }) => text);
  return (
    <View style={styles.text}>
      <Text as="strong">{t('Injection Preview:')}</Text>
      <Text as="note">
        {before}
        <Text as="note" style={styles.sample}>
          {t('Reference content here')}
        </Text>
        {after}
        <Text as="note" style={styles.sample}>
          {t('Your input message')}
        </Text>
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  settings: { marginTop: 28 },
  text: { gap: space.s, paddingVertical: space.s },
  sample: { fontStyle: 'italic' },
});
