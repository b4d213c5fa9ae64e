import type { NavigationProp } from '@react-navigation/native';
import { useMemo, useRef } from 'react';
import { phone } from '../../../phone/ports/phone.ts';
import type { Routes } from '../../components/navigation/routes.ts';
import type { MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import type { Character } from '../../models/characters/Character.ts';
import { buildChatScreenParamsFromCharacter } from '../../services/characters/buildChatScreenParams.ts';
import type { CharacterList } from '../../services/characters/list/CharacterList.ts';
import { continueChat, deleteCharacter } from '../../services/characters/list/characterActions.ts';
import { duplicateCharacter } from '../../services/characters/list/duplicateCharacter.ts';
import { tell } from '../../services/utils/alerts.ts';
import { messageOf } from '../../services/utils/errors.ts';

const NOT_EDITABLE =
  'You can only edit custom characters. Instead, duplicate this character to create a custom copy that you can edit.';

/** The actions in the sheet of a character. `close` closes the sheet. */
export function useCharacterActions(list: CharacterList, navigation: NavigationProp<Routes>, close: () => void) {
  const isBusy = useRef(false);

  return useMemo(() => {
    /** Ignores a second tap during the action. After an error, the sheet stays open. */
    const attempt = async (failure: string, work: () => Promise<void>) => {
      if (isBusy.current) return;
      isBusy.current = true;
      try {
        await work();
      } catch (error) {
        tell(failure, messageOf(error));
      } finally {
        isBusy.current = false;
      }
    };
    const edit = (characterId: number) => {
      close();
      navigation.navigate('CreateCharacterScreen', { characterId });
    };

    return {
      handleStartChat: (character: Character, isContinued: boolean, greeting?: string) =>
        attempt('Error', async () => {
          void phone.haptics.selection();
          const params = isContinued
            ? await continueChat(character, greeting)
            : await buildChatScreenParamsFromCharacter(character, null, greeting);
          close();
          navigation.navigate('ChatScreen', params);
        }),
      editCharacter: ({ type, userCharacterId }: Character) => {
        if (type !== 'user') tell('Cannot edit preset character', NOT_EDITABLE);
        else if (userCharacterId) edit(userCharacterId);
      },
      duplicateCharacter: (character: Character) =>
        attempt('Error duplicating character', async () => {
          edit(await duplicateCharacter(character));
          // Shows the new character, even if the user leaves the editor without saving.
          await list.loadCharacters();
        }),
      deleteCharacter: async (character: Character) => {
        close();
        if (await deleteCharacter(character)) await list.loadCharacters();
      },
      toggleFavouriteCharacter: (character: Character) => void list.toggleFavouriteCharacter(character),
      navigateToBrowseApps: (showApp: MiniAppName) => {
        close();
        navigation.navigate('BrowseAppsScreen', { showApp });
      },
      openMemories: ({ id }: Character) => {
        close();
        navigation.navigate('LongTermMemoryScreen', { characterId: id });
      },
    };
  }, [list, navigation, close]);
}
