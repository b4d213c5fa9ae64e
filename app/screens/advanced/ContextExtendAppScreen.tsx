/*
 * Edits the two numbers of the context extension, by preset or by hand. Both ways end in the
 * change method of one ContextExtension object, whose store then gives back the values and any
 * errors for the next render. The selected preset isn't kept anywhere: it's found by comparing the
 * current values with the presets, so typing the numbers of a preset selects it as well.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { space } from '../../../design/theme.ts';
import { Choices } from '../../components/controls/Choices.tsx';
import { NumberRow } from '../../components/controls/NumberRow.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Group } from '../../components/layout/Group.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { Section } from '../../components/layout/Section.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { useLeaveGuard } from '../../components/navigation/useLeaveGuard.ts';
import { t } from '../../i18n/translation.ts';
import { ContextExtension, EXTENSION_PRESETS } from '../../services/advanced/ContextExtension.ts';

/**
 * Each text is also the React key of its hint, so no two may be equal.
 */
const WARNINGS = [
  'Higher extension requires more memory!',
  'Combine this app with Long Term Memory and starting new chats to avoid running out of context.',
];
/**
 * The name is label and value at once, and choose() finds the preset by it, so names have to be
 * unique.
 */
const PRESETS = EXTENSION_PRESETS.map(({ name }) => ({ value: name, label: name }));

export default function ContextExtendAppScreen({ navigation }: ScreenProps<'ContextExtendAppScreen'>) {
  const [extension] = useState(() => new ContextExtension());
  // Without a selector, the screen is drawn again at each change of the store, which it needs
  // because it shows both values and errors.
  const { values, errors } = useStore(extension.state);
  const { n, w } = values;
  // One message is shown at a time. If both values are wrong, that of n comes first, and that of w
  // follows once n is right.
  const error = errors.n ?? errors.w;
  useEffect(() => {
    extension.load();
  }, [extension]);
  useLeaveGuard(navigation, extension);
  // Sets both values in one call, so that no mixture of old and new numbers is checked or shown in
  // between. An unknown name changes nothing.
  const choose = (name: string) => {
    const preset = EXTENSION_PRESETS.find((known) => known.name === name);
    if (preset) extension.change({ n: preset.n, w: preset.w });
  };
  // The preset is matched by strict comparison of texts: a typed "08" isn't equal to "8". Without
  // a match the value is undefined and no preset is selected. The hint above the fields changes
  // from the general warning to the error when there is one.
  return (
    <Screen picture="dark_bg.jpg">
      <Header
        title={t('Context Extend')}
        text={t('Extend the context of your base models via Self-Extend')}
        onBack={navigation.goBack}
      />
      <Body>
        <View style={styles.notes}>
          <Hint>
            {t(
              'This app extends the default context length of your base models by grouping the attention weights. You can think of it as "lossy compression". The idea is as your conversation length increases, the finer details are less important than the overall gist.',
            )}
          </Hint>
          {WARNINGS.map((warning) => (
            <Hint key={warning} tone="warning">
              {t(warning)}
            </Hint>
          ))}
        </View>
        <Section title={t('Presets')}>
          <Choices
            label={t('Presets')}
            options={PRESETS}
            value={EXTENSION_PRESETS.find((preset) => preset.n === n && preset.w === w)?.name}
            onChange={choose}
          />
        </Section>
        <Hint tone={error ? 'error' : 'warning'}>
          {t(
            error ??
              "Don't change the values below manually unless you know what you are doing. If you are unsure, select one of the presets above.",
          )}
        </Hint>
        <Group>
          <NumberRow label={t('Group Attn N:')} value={n} onChangeText={(text) => extension.change({ n: text })} />
          <NumberRow label={t('Group Attn W:')} value={w} onChangeText={(text) => extension.change({ w: text })} />
        </Group>
      </Body>
    </Screen>
  );
}

const styles = StyleSheet.create({ notes: { gap: space.m } });
