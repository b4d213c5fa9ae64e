/*
 * Chooses between the online hub, a notice that no hub is set up, and the tutorial on importing
 * cards. The screen creates the HubList and shares it with the list and the switch in the header,
 * so both work on the same state. After a finished download it opens the editor for the new
 * character.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Text } from '../../../design/Text.tsx';
import { onPicture, space } from '../../../design/theme.ts';
import { Switch } from '../../components/controls/Switch.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { EmptyState } from '../../components/layout/EmptyState.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { disableDrawerOnEntry } from '../../components/navigation/drawer.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { DIRECT_APK } from '../../config/release.ts';
import { VEYRA_API_URL } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import type { HubCharacter } from '../../services/hub/HubCharacter.ts';
import { HubList } from '../../services/hub/HubList.ts';
import { PersonalitiesHubComponent } from './PersonalitiesHubComponent.tsx';
import { TavernPngTutorialComponent } from './TavernPngTutorialComponent.tsx';

/**
 * Needs both a direct build and a configured address; the two fallbacks below are told apart by
 * DIRECT_APK alone.
 */
const isOnline = DIRECT_APK && VEYRA_API_URL !== '';

/** Characters that other users have published. Versions from an app store explain how to import cards instead. */
export default function PersonalityHubScreen({ navigation }: ScreenProps<'PersonalityHubScreen'>) {
  // The initialiser runs once per mounted screen. Creating the list directly in the body would
  // build a new one, with fresh state, on each render.
  const [hub] = useState(() => new HubList());
  // The result of begin is passed on to React as the effect's cleanup. Without a hub the list is
  // never started.
  useEffect(() => (isOnline ? hub.begin() : undefined), [hub]);
  useEffect(() => disableDrawerOnEntry(navigation), [navigation]);
  const download = async (character: HubCharacter) => {
    const characterId = await hub.downloadCharacter(character);
    // The user may have left while the download was running, so the editor opens only if this
    // screen still has the focus. Without an id nothing opens.
    if (characterId && navigation.isFocused()) navigation.navigate('CreateCharacterScreen', { characterId });
  };
  return (
    <Screen picture="dark_bg.jpg" cover={0.85}>
      <Header title={t('Personalities Hub')} onBack={navigation.goBack}>
        {isOnline ? <NsfwSwitch hub={hub} /> : null}
      </Header>
      {isOnline ? (
        <PersonalitiesHubComponent hub={hub} onDownload={(character) => void download(character)} />
      ) : DIRECT_APK ? (
        <EmptyState icon="ph:cloud-slash">{t('No hub is set up. You can import character cards instead.')}</EmptyState>
      ) : (
        <Body>
          <TavernPngTutorialComponent />
        </Body>
      )}
    </Screen>
  );
}

/**
 * Has its own subscription to the store, so that state changes of the hub do not render the whole
 * screen again.
 */
function NsfwSwitch({ hub }: { hub: HubList }) {
  const { offersNsfw, nsfw } = useStore(hub.state);
  // Checked after the hook, which has to run on each render.
  if (!offersNsfw) return null;
  return (
    <View style={styles.nsfw}>
      <Text as="strong" boxed style={onPicture}>
        {t('NSFW')}
      </Text>
      <Switch label={t('NSFW')} value={nsfw} onValueChange={(isOn) => hub.changeSearch({ nsfw: isOn })} />
    </View>
  );
}

const styles = StyleSheet.create({
  nsfw: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: space.s,
    height: 44,
    marginRight: 10,
  },
});
