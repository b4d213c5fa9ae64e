import type { ResultSet } from '../../../phone/ports/database.ts';
import { t } from '../../i18n/translation.ts';
import { requireAllowedCard } from '../characters/safeguard/minors.ts';
import { defineTable, flag, zeroIfMissing } from './defineTable.ts';
import { Repository } from './sql.ts';

/** A character that the user made. The rest of the app knows it as "custom-" and this id. */
export interface UserCharacterV2 {
  id: number;
  /** Pictures are relative to the documents folder. */
  image: string | null;
  backgroundImage: string | null;
  /** A picture, or "rive-" and the name of a built-in animated background. */
  chatBackgroundImage: string | null;
  /** The file name of an animation, or a Live2D model. */
  chatAnimatedBackgroundImage: string | null;
  /** The card's JSON text. */
  tavernCharacterCard: string | null;
  personalityHubId: number | null;
  voiceId: string | null;
  /** 0 or 1. */
  enableToolkit: number;
  temp: number | null;
  dynTempRange: number | null;
  topP: number | null;
  minP: number | null;
  sdModelId: string | null;
  sdNegativePrompt: string | null;
  sdSteps: number | null;
  sdCFG: number | null;
  allowSendImg: boolean;
  /** Phrases joined with ",". */
  imgGenFallbackPhrase: string | null;
  alwaysIncludeCharDescInImgPrompt: boolean;
  imgPromptPrefix: string | null;
  /** Ids joined with ",". */
  agentIds: string | null;
  referenceDocIds: string | null;
}

/** What the editor saves. An id of 0 makes a new character. */
export type UserCharacterV2Input = Omit<UserCharacterV2, 'sdNegativePrompt' | 'sdSteps' | 'sdCFG'>;

export const USER_CHARACTERS = defineTable<UserCharacterV2>({
  name: 'UserCharacterV2',
  title: 'user character v2',
  columns: {
    id: 'Id INTEGER PRIMARY KEY AUTOINCREMENT',
    image: 'Image TEXT',
    backgroundImage: 'BackgroundImage TEXT',
    chatBackgroundImage: 'ChatBackgroundImage TEXT',
    chatAnimatedBackgroundImage: 'ChatAnimatedBackgroundImage TEXT',
    tavernCharacterCard: 'TavernCharacterCard TEXT',
    personalityHubId: 'PersonalityHubId INTEGER',
    voiceId: 'VoiceId TEXT',
    enableToolkit: zeroIfMissing('EnableToolkit INTEGER NOT NULL DEFAULT 0'),
    temp: 'Temp INTEGER',
    dynTempRange: 'DynTempRange INTEGER',
    topP: 'TopP INTEGER',
    minP: 'MinP INTEGER',
    sdModelId: 'SDModelId TEXT',
    sdNegativePrompt: 'SDNegativePrompt TEXT',
    sdSteps: 'SDSteps INTEGER',
    sdCFG: 'SDCFG INTEGER',
    allowSendImg: flag('AllowSendImg INTEGER NOT NULL DEFAULT 0'),
    imgGenFallbackPhrase: 'ImgGenFallbackPhrase TEXT',
    alwaysIncludeCharDescInImgPrompt: flag('AlwaysIncludeCharDescInImgPrompt INTEGER NOT NULL DEFAULT 0'),
    imgPromptPrefix: 'ImgPromptPrefix TEXT',
    agentIds: 'AgentIds TEXT',
    referenceDocIds: 'ReferenceDocIds TEXT',
  },
  addedLater: ['referenceDocIds'],
});

export class DBCharacterService extends Repository {
  findUserCharacterById(id: number): Promise<UserCharacterV2 | null> {
    return this.findFirst(USER_CHARACTERS, 'WHERE Id = ?', id);
  }

  /** Gives the row's id. Fails for a card that isn't allowed; backups are restored without this check. */
  async insertOrUpdateUserCharacterV2(input: UserCharacterV2Input & Partial<UserCharacterV2>): Promise<number> {
    const { id, sdNegativePrompt: _negative, sdSteps: _steps, sdCFG: _cfg, ...character } = input;
    requireAllowedCard(character.tavernCharacterCard);
    if (!(id > 0)) return (await this.run(USER_CHARACTERS.insert(character)))[0]?.insertId ?? 0;
    const [result] = await this.run(USER_CHARACTERS.update(id, character));
    if (!result?.rowsAffected) throw new Error(t('Character ID {{id}} not found', { id }));
    return id;
  }

  getAllUserCharacters(): Promise<UserCharacterV2[]> {
    return this.find(USER_CHARACTERS, 'ORDER BY Id');
  }

  deleteUserCharacterById(id: number): Promise<ResultSet[]> {
    return this.write('DELETE FROM UserCharacterV2 WHERE Id = ?', id);
  }
}
