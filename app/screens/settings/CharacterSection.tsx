/*
 * Offers the settings for the list of characters: whether presets are hidden and which layout is
 * used. Both controls show what the preferences store holds and hand changes to `changeNow`, so
 * they move when the store does and keep no state of their own.
 */
import { View } from 'react-native';
import { useStore } from 'zustand';
import { Text } from '../../../design/Text.tsx';
import { Choices } from '../../components/controls/Choices.tsx';
import { SwitchRow } from '../../components/controls/SwitchRow.tsx';
import { Group } from '../../components/layout/Group.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { t } from '../../i18n/translation.ts';
import type { Preferences } from '../../services/settings/Preferences.ts';
import { CharacterSelectionScreenLayout } from '../../services/settings/UserPreferences.ts';
import { styles } from './sectionStyles.ts';

const { GRID, SMALL_GRID, SCROLL } = CharacterSelectionScreenLayout;

/**
 * The labels are English translation keys. They go through `t` while rendering, since a call up
 * here would run just once, when the module loads.
 */
const LAYOUTS = [
  { value: GRID, label: 'Grid' },
  { value: SMALL_GRID, label: 'Small Grid' },
  { value: SCROLL, label: 'Scroll' },
];

export function CharacterSection({ preferences }: { preferences: Preferences }) {
  // The selector returns the whole `values` object, so a change of another preference that
  // replaces it renders this section too.
  const { hidesPresetCharacters, layout } = useStore(preferences.state, (state) => state.values);
  return (
    <Section title={t('Character Selection')}>
      <Group>
        <SwitchRow
          label={t('Hide Preset Characters')}
          value={hidesPresetCharacters}
          onValueChange={(isOn) => void preferences.changeNow('hidesPresetCharacters', isOn)}
        />
        <View style={styles.control}>
          <Text as="strong">{t('Layout')}</Text>
          <Choices
            label={t('Layout')}
            options={LAYOUTS.map(({ value, label }) => ({ value, label: t(label) }))}
            value={layout}
            onChange={(chosen) => void preferences.changeNow('layout', chosen)}
          />
        </View>
      </Group>
    </Section>
  );
}
