import type { DrawerContentComponentProps } from '@react-navigation/drawer';
import { useMemo, useRef } from 'react';
import { phone } from '../../../phone/ports/phone.ts';
import type { RouteName } from '../../components/navigation/routes.ts';
import { t } from '../../i18n/translation.ts';
import type { Character } from '../../models/characters/Character.ts';
import { buildChatScreenParamsFromCharacter } from '../../services/characters/buildChatScreenParams.ts';
import type { ChatHistory } from '../../services/history/ChatHistory.ts';
import type { DrawerEntry } from '../../services/history/DrawerEntry.ts';
import { openStoredChat } from '../../services/history/openChat.ts';
import { markAsRead } from '../../services/history/storedChats.ts';
import { askToDelete } from '../../services/memory/askToDelete.ts';
import { openSceneChat } from '../../services/roleplay/openSceneChat.ts';
import { tellError } from '../../services/utils/alerts.ts';
import { openNewChat, openScreen, showOpenChat } from './stackNavigation.ts';

export function useHistoryActions(history: ChatHistory, navigation: DrawerContentComponentProps['navigation']) {
  const opening = useRef(false);

  return useMemo(() => {
    const attempt = (work: Promise<void>) => work.catch((error) => tellError(error));

    /** Ignored while another chat is being opened. */
    const open = async (action: () => Promise<void>) => {
      if (opening.current) return;
      opening.current = true;
      void phone.haptics.selection();
      await attempt(action());
      opening.current = false;
    };

    return {
      attempt,
      startChatHistory: (entry: DrawerEntry) =>
        open(async () => {
          const { characters } = history.store.getState();
          const { sessionId, roleplay } = entry;
          if (showOpenChat(navigation, sessionId)) {
            // The open chat shows the message itself.
            await markAsRead(entry);
          } else if (roleplay) {
            openScreen(navigation, 'GroupChatScreen', await openSceneChat(roleplay, characters, sessionId));
          } else {
            openScreen(navigation, 'ChatScreen', await openStoredChat(entry, characters));
          }
        }),
      startChat: (character: Character) =>
        open(async () => openNewChat(navigation, await buildChatScreenParamsFromCharacter(character))),
      deleteChatHistory: async (entry: DrawerEntry) => {
        const question = t('Are you sure you want to delete?');
        const answer = await askToDelete(t('Delete Chat History'), question, entry.sessionId);
        if (answer) await attempt(history.deleteChatHistory(entry, answer === 'chat and memories'));
      },
      // The chat may be waiting for a change in the settings.
      navigateTo: (route: RouteName) =>
        openScreen(navigation, route, undefined, route === 'SettingsScreen' ? undefined : 'ChatScreen'),
    };
  }, [history, navigation]);
}
