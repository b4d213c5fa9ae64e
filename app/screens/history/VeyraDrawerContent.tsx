import { type DrawerContentComponentProps, useDrawerStatus } from '@react-navigation/drawer';
import { useCallback, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { space } from '../../../design/theme.ts';
import { SearchField } from '../../components/controls/SearchField.tsx';
import { useGlobalState } from '../../components/GlobalState.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { t } from '../../i18n/translation.ts';
import { VEYRA } from '../../models/characters/CHARACTERS.ts';
import { ChatHistory } from '../../services/history/ChatHistory.ts';
import type { DrawerEntry } from '../../services/history/DrawerEntry.ts';
import { ChatDetails } from './ChatDetails.tsx';
import { HistoryList } from './HistoryList.tsx';
import { RecentCharacters } from './RecentCharacters.tsx';
import { useHistoryActions } from './useHistoryActions.ts';

/** The drawer with all chats and unread messages. */
export default function VeyraDrawerContent({ navigation }: DrawerContentComponentProps) {
  const { wallpaper } = useGlobalState().globalState;
  const [history] = useState(() => new ChatHistory());
  const state = useStore(history.store);
  const [shown, setShown] = useState<DrawerEntry>();
  const { startChatHistory, startChat, deleteChatHistory, navigateTo, attempt } = useHistoryActions(
    history,
    navigation,
  );
  const isOpen = useDrawerStatus() === 'open';

  useEffect(() => history.begin(), [history]);
  useEffect(() => (isOpen ? history.follow() : undefined), [history, isOpen]);

  const loadMore = useCallback(() => void history.loadMoreChatHistory(), [history]);
  const showAll = useCallback(() => navigateTo('CharacterSelectionScreen'), [navigateTo]);

  return (
    <Screen picture={wallpaper ?? VEYRA.backgroundImageName} cover={0.87}>
      <Header title={t('Messages')} onBack={navigation.canGoBack() ? navigation.goBack : undefined}>
        <IconButton icon="ph:squares-four" label={t('Apps')} onPress={() => navigateTo('AppsScreen')} />
        <IconButton icon="ph:gear-six" label={t('Settings')} onPress={() => navigateTo('SettingsScreen')} />
      </Header>
      <RecentCharacters characters={state.recentCharacters} onSelect={startChat} onShowAll={showAll} />
      <View style={styles.search}>
        <SearchField
          value={state.search}
          onChangeText={(text) => history.setSearch(text)}
          placeholder={t('Search Messages')}
        />
      </View>
      {state.hasManyUnread ? (
        <View style={styles.bulk}>
          <Button kind="quiet" share onPress={() => attempt(history.markAllAsRead())}>
            {t('Mark All As Read')}
          </Button>
          <Button kind="quiet" share onPress={() => attempt(history.deleteAllUnread())}>
            {t('Delete All Unread')}
          </Button>
        </View>
      ) : null}
      <HistoryList
        entries={state.entries}
        characters={state.characters}
        searched={state.searched}
        loading={state.loading}
        onOpen={startChatHistory}
        onDetails={setShown}
        onDelete={deleteChatHistory}
        onEndNear={loadMore}
      />
      {shown ? <ChatDetails entry={shown} onClose={() => setShown(undefined)} /> : null}
    </Screen>
  );
}

const styles = StyleSheet.create({
  search: { marginHorizontal: space.l, marginTop: space.m },
  bulk: { flexDirection: 'row', gap: space.s, marginHorizontal: space.l, marginTop: space.m },
});
