import { DOCUMENTS } from '../../config/folders.ts';
import type { Character } from '../../models/characters/Character.ts';
import { buildChatScreenParamsFromCharacter } from '../characters/buildChatScreenParams.ts';
import type { ChatScreenParams } from '../chat/ChatScreenParams.ts';
import { Database } from '../database/Database.ts';
import type { RoleplayScene, RoleplaySceneCharacter } from '../database/RoleplaySceneTable.ts';
import { ASTROLOGER_ID, buildAstrologer } from '../horoscopes/astrologer.ts';
import { type DrawerEntry, participantsOf } from './DrawerEntry.ts';
import { markAsRead } from './storedChats.ts';

/** What opens the chat of an entry that is no scene, just as it was stored. An unread message is part of it by then. */
export async function openStoredChat(entry: DrawerEntry, characters: Character[]): Promise<ChatScreenParams> {
  const { sessionId, characterId, displayName } = entry;
  const database = await Database.getInstance();
  const stored = await database.findChatHistoryGroupBySessionId(sessionId);
  // Nobody's list has her: each of her chats brings her along.
  const astrologer = characterId === ASTROLOGER_ID ? buildAstrologer(stored?.displayPrompt ?? '') : undefined;
  const character = astrologer ?? characters.find(({ id }) => id === characterId);
  if (!character) throw new Error(`Unable to find character for chat history entry: ${characterId}`);
  await markAsRead(entry);
  return {
    ...(await buildChatScreenParamsFromCharacter(
      character,
      sessionId,
      stored?.overrideGreeting,
      stored?.overrideScene,
    )),
    displayPrompt: stored?.displayPrompt ?? null,
    chatName: stored?.name || displayName,
  };
}

/** What opens the chat of a scene. */
export async function openSceneChat(sessionId: string, scene: RoleplayScene, characters: Character[]) {
  return {
    roleplayId: scene.id,
    sessionId,
    participants: scene.basicMode ? await readShortCharacters(scene) : participantsOf(scene, characters),
    sceneName: scene.name,
    sceneDesc: scene.description,
    interactivity: scene.interactivity ?? '',
    background: scene.chatBackgroundImage
      ? `file://${DOCUMENTS}/${scene.chatBackgroundImage}`
      : 'default_character_bg.jpg',
  };
}

async function readShortCharacters({ id }: RoleplayScene): Promise<Character[]> {
  const database = await Database.getInstance();
  return (await database.findRoleplaySceneCharactersBySceneId(id)).map(toCharacter);
}

/** A scene's own character has a name and a line about it, no more. */
const toCharacter = ({ id, name, description }: RoleplaySceneCharacter): Character => ({
  id: `roleplay${id}`,
  type: 'roleplay',
  imageName: '',
  backgroundImageName: '',
  chatBackgroundImage: '',
  charCard: {
    spec: 'chara_card_v2',
    spec_version: '2.0',
    data: {
      name,
      description: `${name}: ${description ?? ''}`,
      personality: '',
      scenario: '',
      first_mes: '',
      alternate_greetings: [],
      mes_example: '',
      tags: [],
      creator: '',
      creator_notes: '',
      character_version: '',
      system_prompt: '',
      post_history_instructions: '',
      extensions: {},
    },
  },
});
