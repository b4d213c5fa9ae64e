/*
 * Builds the general interface settings from three tables: start screens, switches and languages.
 * Values come from the preferences store, and changes go back through its methods. Most use
 * `changeNow`, but the biometric lock and the language have methods of their own, which a new
 * control for them must use as well.
 */
import { View } from 'react-native';
import { useStore } from 'zustand';
import { Text } from '../../../design/Text.tsx';
import { Choices } from '../../components/controls/Choices.tsx';
import { DropDown } from '../../components/controls/DropDown.tsx';
import { SwitchRow } from '../../components/controls/SwitchRow.tsx';
import { Group } from '../../components/layout/Group.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { interfaceLanguage, t } from '../../i18n/translation.ts';
import type { Preferences } from '../../services/settings/Preferences.ts';
import { styles } from './sectionStyles.ts';

/**
 * `value` is what gets stored, `label` is the translation key shown for it. They can differ:
 * 'history' appears as "Messages".
 */
const START_SCREENS = [
  { value: 'welcome', label: 'Welcome' },
  { value: 'history', label: 'Messages' },
  { value: 'characters', label: 'Characters' },
  { value: 'chat', label: 'Chat' },
] as const;

/**
 * `name` is both the key read from the preferences and the one written back, so an entry must name
 * a preference that holds a boolean. `as const` keeps the names as literal types, which lets the
 * compiler check this. The order here is the order on the screen.
 */
const SWITCHES = [
  { name: 'smallAppIcons', label: 'Use Small App Icons' },
  { name: 'biometricLock', label: 'Biometric Lock' },
  { name: 'enterKeySends', label: 'Enter key sends message' },
  { name: 'keepsScrollAtBottom', label: 'Keep Scroll at Bottom during Chats' },
  { name: 'haptics', label: 'Haptics during chat' },
  { name: 'showsNsfw', label: 'Show NSFW Content' },
] as const;

/** Each name in its own language. */
const LANGUAGES = [
  { value: 'en', label: '🇬🇧 English' },
  { value: 'es', label: '🇪🇸 Español' },
  { value: 'fr', label: '🇫🇷 Français' },
  { value: 'pl', label: '🇵🇱 Polski' },
  { value: 'pt', label: '🇵🇹 Português' },
  { value: 'ru', label: '🇷🇺 Русский' },
  { value: 'vi', label: '🇻🇳 Tiếng Việt' },
  { value: 'zh', label: '🇨🇳 简体中文' },
  { value: 'ja', label: '🇯🇵 日本語' },
  { value: 'ko', label: '🇰🇷 한국어' },
] as const;

export function InterfaceSection({ preferences }: { preferences: Preferences }) {
  // Takes all values at once, because the switches look theirs up by name.
  const values = useStore(preferences.state, (state) => state.values);
  // While no language is stored, the drop-down shows the one that `interfaceLanguage` reports, so
  // it isn't blank before the first choice. The language names are passed on without `t`, unlike
  // the other labels.
  return (
    <Section title={t('UI Settings')}>
      <Group>
        <View style={styles.control}>
          <Text as="strong">{t('Start Screen')}</Text>
          <Choices
            label={t('Start Screen')}
            options={START_SCREENS.map(({ value, label }) => ({ value, label: t(label) }))}
            value={values.startScreen}
            onChange={(screen) => void preferences.changeNow('startScreen', screen)}
          />
          <Hint>{t('Choose the default page Veyra starts in.')}</Hint>
        </View>
        {SWITCHES.map(({ name, label }) => (
          <SwitchRow
            key={name}
            label={t(label)}
            value={values[name]}
            onValueChange={(isOn) =>
              void (name === 'biometricLock'
                ? preferences.toggleUseAppLockBiometrics(isOn)
                : preferences.changeNow(name, isOn))
            }
          />
        ))}
        <View style={styles.control}>
          <Text as="strong">{t('UI Language')}</Text>
          <DropDown
            label={t('UI Language')}
            options={LANGUAGES}
            value={values.language ?? interfaceLanguage()}
            onChange={(code) => void preferences.pickUILanguage(code)}
          />
        </View>
      </Group>
    </Section>
  );
}
