/*
 * Assembles the settings screen and owns the objects behind its sections. On mounting it loads the
 * preferences and starts measuring the folders; the sections then read the stores of the objects
 * they are given. Interface and characters share one `Preferences`, transfer and clearing share
 * one `DataActions`, so both sections of a pair see the same state.
 */
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { ActionRow } from '../../components/controls/ActionRow.tsx';
import { useReloadGlobalStateOnLeave } from '../../components/GlobalState.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Group } from '../../components/layout/Group.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { goBackOrHome } from '../../components/navigation/goBackOrHome.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { APP_VERSION } from '../../config/release.ts';
import { t } from '../../i18n/translation.ts';
import { VEYRA } from '../../models/characters/CHARACTERS.ts';
import { BackupRun } from '../../services/backup/BackupRun.ts';
import { DataActions } from '../../services/settings/DataActions.ts';
import { Preferences } from '../../services/settings/Preferences.ts';
import { CharacterSection } from './CharacterSection.tsx';
import { DangerSection } from './DangerSection.tsx';
import { HelpSection } from './HelpSection.tsx';
import { InterfaceSection } from './InterfaceSection.tsx';
import { TransferSection } from './TransferSection.tsx';

/**
 * `screen` is the route to open and also the React key, so a route may appear just once. `as
 * const` keeps the route names literal, so that `navigate` can check them.
 */
const LINKS = [
  { label: 'Edit Profile', picture: 'edit_character_profile_image.jpg', screen: 'ProfileScreen' },
  { label: 'Inference Settings', picture: 'apps/inference/icon.webp', screen: 'InferenceSettingsScreen' },
  { label: 'Text-to-speech Settings', picture: 'apps/piper-en-gb/icon.webp', screen: 'TTSSettingsScreen' },
  { label: 'Advanced Settings', picture: 'apps/mirostat/icon.webp', screen: 'AdvancedSettingsScreen' },
] as const;

/** All preferences, backups, and clearing of data. */
export default function SettingsScreen({ navigation }: ScreenProps<'SettingsScreen'>) {
  // Created together, once per mount, and never replaced. New objects on each render would lose
  // the loaded values and any progress, and would make the effect below run again.
  const [{ preferences, dataActions, backup }] = useState(() => ({
    preferences: new Preferences(),
    dataActions: new DataActions(),
    backup: new BackupRun(),
  }));
  useReloadGlobalStateOnLeave();
  // The two steps don't wait for each other. The sizes may arrive after the body is visible, which
  // is why the rows for clearing can show a loading text.
  useEffect(() => {
    void preferences.load();
    dataActions.calculateFolderSizes();
  }, [preferences, dataActions]);
  // Waits until the settings are loaded, so that no switch moves by itself.
  const isLoaded = useStore(preferences.state, (state) => state.isLoaded);
  // The header stays outside the condition, so the user can go back while the preferences are
  // still loading.
  return (
    <Screen picture={VEYRA.backgroundImageName}>
      <Header title={t('Settings')} aside={APP_VERSION} onBack={goBackOrHome(navigation)} />
      {isLoaded ? (
        <Body>
          <Group>
            {LINKS.map(({ label, picture, screen }) => (
              <ActionRow
                key={screen}
                opens
                lead={<AppIcon source={picture} size={36} />}
                label={t(label)}
                onPress={() => navigation.navigate(screen)}
              />
            ))}
          </Group>
          <InterfaceSection preferences={preferences} />
          <CharacterSection preferences={preferences} />
          <TransferSection dataActions={dataActions} backup={backup} />
          <DangerSection dataActions={dataActions} />
          <HelpSection />
        </Body>
      ) : null}
    </Screen>
  );
}
