import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { ActionRow } from '../../components/controls/ActionRow.tsx';
import { useNewLookOnLeaving } from '../../components/GlobalState.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Group } from '../../components/layout/Group.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { wayBack } from '../../components/navigation/wayBack.ts';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { useTranslate } from '../../components/text/useTranslate.ts';
import { APP_VERSION } from '../../config/release.ts';
import { VEYRA } from '../../models/characters/CHARACTERS.ts';
import { BackupRun } from '../../services/backup/BackupRun.ts';
import { DataCare } from '../../services/settings/DataCare.ts';
import { Preferences } from '../../services/settings/Preferences.ts';
import { CharacterSection } from './CharacterSection.tsx';
import { DangerSection } from './DangerSection.tsx';
import { HelpSection } from './HelpSection.tsx';
import { InterfaceSection } from './InterfaceSection.tsx';
import { TransferSection } from './TransferSection.tsx';

const LINKS = [
  { label: 'Edit Profile', picture: 'edit_character_profile_image.jpg', screen: 'ProfileScreen' },
  { label: 'Inference Settings', picture: 'apps/inference/icon.webp', screen: 'InferenceSettingsScreen' },
  { label: 'Text-to-speech Settings', picture: 'apps/piper-en-gb/icon.webp', screen: 'TTSSettingsScreen' },
  { label: 'Advanced Settings', picture: 'apps/mirostat/icon.webp', screen: 'AdvancedSettingsScreen' },
] as const;

/** All preferences, and the care of the user's data. */
export default function SettingsScreen({ navigation }: ScreenProps<'SettingsScreen'>) {
  const { t } = useTranslation();
  const translate = useTranslate();
  const [{ preferences, care, backup }] = useState(() => ({
    preferences: new Preferences(),
    care: new DataCare(translate),
    backup: new BackupRun(translate),
  }));
  useNewLookOnLeaving();
  useEffect(() => {
    void preferences.load();
    care.calculateFolderSizes();
  }, [preferences, care]);
  // Known within a few milliseconds: no switch moves by itself.
  const isLoaded = useStore(preferences.state, (state) => state.isLoaded);
  return (
    <Screen picture={VEYRA.backgroundImageName}>
      <Header title={t('Settings')} aside={APP_VERSION} onBack={wayBack(navigation)} />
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
          <TransferSection care={care} backup={backup} />
          <DangerSection care={care} />
          <HelpSection />
        </Body>
      ) : null}
    </Screen>
  );
}
