import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Switch } from '../../components/controls/Switch.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Empty } from '../../components/layout/Empty.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { disableDrawerOnEntry } from '../../components/navigation/drawer.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { Text } from '../../components/text/Text.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { onPicture, space } from '../../components/theme/theme.ts';
import { DIRECT_APK } from '../../config/release.ts';
import { VEYRA_API_URL } from '../../config/services.ts';
import type { HubCharacter } from '../../services/hub/HubCharacter.ts';
import { HubList } from '../../services/hub/HubList.ts';
import { PersonalitiesHubComponent } from './PersonalitiesHubComponent.tsx';
import { TavernPngTutorialComponent } from './TavernPngTutorialComponent.tsx';

const isOnline = DIRECT_APK && VEYRA_API_URL !== '';

/** Characters that others have published. A build from an app store tells how to bring in cards instead. */
export default function PersonalityHubScreen({ navigation }: ScreenProps<'PersonalityHubScreen'>) {
  const { t } = useTranslation();
  const [hub] = useState(() => new HubList());
  useEffect(() => (isOnline ? hub.begin() : undefined), [hub]);
  useEffect(() => disableDrawerOnEntry(navigation), [navigation]);
  const download = async (character: HubCharacter) => {
    const characterId = await hub.downloadCharacter(character);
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
        <Empty icon="ph:cloud-slash">{t('No hub is set up. You can import character cards instead.')}</Empty>
      ) : (
        <Body>
          <TavernPngTutorialComponent />
        </Body>
      )}
    </Screen>
  );
}

function NsfwSwitch({ hub }: { hub: HubList }) {
  const { t } = useTranslation();
  const { offersNsfw, nsfw } = useStore(hub.state);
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
