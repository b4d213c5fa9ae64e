/*
 * Lists tabletop games in two tabs, the user's own and the built-in samples, and opens the chat
 * screen for the chosen one. Own campaigns are loaded once when the screen mounts, while the
 * samples are there at once. Separately, a kept game that has already begun is resumed without any
 * press.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton } from '../../../../design/IconButton.tsx';
import { space } from '../../../../design/theme.ts';
import { Body } from '../../../components/layout/Body.tsx';
import { EmptyState } from '../../../components/layout/EmptyState.tsx';
import { Header } from '../../../components/layout/Header.tsx';
import { Screen } from '../../../components/layout/Screen.tsx';
import { goBackOrHome } from '../../../components/navigation/goBackOrHome.ts';
import type { ScreenProps } from '../../../components/navigation/routes.ts';
import { t } from '../../../i18n/translation.ts';
import type { Campaign } from '../../../services/chat/campaign/Campaign.ts';
import { DnDService } from '../../../services/chat/campaign/DnDService.ts';
import { readKeptGame } from '../../../services/chat/campaign/keptCampaign.ts';
import { SAMPLE_CAMPAIGNS } from '../../../services/chat/campaign/SAMPLE_CAMPAIGNS.ts';
import { Tabs } from '../Tabs.tsx';
import { CampaignCard } from './CampaignCard.tsx';

/**
 * The names stay literal types through `as const`, and the state below takes its type from them.
 * Labels are translated only at render.
 */
const TABS = [
  { name: 'my', label: 'My Campaigns', icon: 'ph:book-open' },
  { name: 'browse', label: 'Browse Online', icon: 'ph:globe-simple' },
] as const;

/** The list of tabletop games. */
export default function DnDScreen({ navigation }: ScreenProps<'DnDScreen'>) {
  const [tab, setTab] = useState<(typeof TABS)[number]['name']>('my');
  const [own, setOwn] = useState<readonly Campaign[]>([]);
  // If loading fails, the error is logged and own stays empty, so the tab shows the same empty
  // state as for a user without campaigns.
  useEffect(() => {
    DnDService.loadAllCampaigns().then(setOwn, console.error);
  }, []);
  // Reading takes time and the user may have moved on meanwhile, so the focus is checked just
  // before navigating. A kept game with one entry is not resumed; with two or more it is.
  useEffect(() => {
    readKeptGame().then((game) => {
      const hasBegun = game && game.entries.length > 1;
      if (hasBegun && navigation.isFocused()) navigation.navigate('DnDChatScreen', { campaign: game.campaign });
    }, console.error);
  }, [navigation]);
  // The tab is also the key of Body, so a switch mounts a new list instead of reusing the old one
  // with its scroll position.
  const campaigns = tab === 'my' ? own : SAMPLE_CAMPAIGNS;
  return (
    <Screen picture="default_character_bg.jpg">
      <Header
        title={t('DnD Campaigns')}
        text={t('Play Dungeons and Dragons with Veyra')}
        onBack={goBackOrHome(navigation)}
      >
        <IconButton icon="ph:plus" label={t('Start an adventure')} onPress={() => setTab('browse')} />
      </Header>
      <View style={styles.tabs}>
        <Tabs tabs={TABS.map((one) => ({ ...one, label: t(one.label) }))} open={tab} onChoose={setTab} />
      </View>
      <Body key={tab} gap={space.l} contentContainerStyle={styles.list}>
        {campaigns.map((campaign) => (
          <CampaignCard
            key={campaign.id}
            campaign={campaign}
            onStart={() => navigation.navigate('DnDChatScreen', { campaign })}
          />
        ))}
        {campaigns.length ? null : (
          <EmptyState icon="ph:book-open">
            {`${t('No campaigns yet.')}\n${t("Press the '+' button to start your first adventure!")}`}
          </EmptyState>
        )}
      </Body>
    </Screen>
  );
}

const styles = StyleSheet.create({
  tabs: { marginTop: space.l, paddingHorizontal: space.xl },
  list: { flexGrow: 1 },
});
