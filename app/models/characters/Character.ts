import type { SDModel } from '../SDModels.ts';

/** Character Card V2. */
export interface CharacterCard {
  spec: 'chara_card_v2';
  spec_version: '2.0';
  data: CharacterCardData;
}

export interface CharacterCardData {
  name: string;
  description: string;
  personality: string;
  scenario: string;
  /** The first greeting. */
  first_mes: string;
  alternate_greetings: string[];
  /** Example messages of the user. */
  mes_example: string;
  tags: string[];
  creator: string;
  creator_notes: string;
  character_version: string;
  system_prompt: string;
  post_history_instructions: string;
  extensions: Record<string, unknown>;
  /** Set on the user's own cards: where the card comes from. */
  source?: string;
  /** Other fields of an imported card, such as a lorebook. They aren't used, but exported again. */
  unused?: Record<string, unknown>;
}

/** "dm": the game master of a campaign. "roleplay": a whole scene. */
export type CharacterType = 'assistant' | 'preset' | 'dm' | 'live2d' | 'user' | 'roleplay';

export interface CharacterImgGenSettings {
  sdModel: SDModel;
  allowSendImg: boolean;
  alwaysIncludeCharDescInImgPrompt: boolean;
  /** Phrases joined with ","; "" means the default list. */
  imgGenFallbackPhrase: string;
  promptPrefix: string;
}

/** A character of any type. Pictures are asset names or "file://" addresses. */
export interface Character {
  /** A lower-case name; "custom-" and the row id for the user's own characters. */
  id: string;
  charCard: CharacterCard;
  imageName: string;
  backgroundImageName: string;
  /** A picture, "none", or "rive-" and the name of an animated background. */
  chatBackgroundImage: string;
  /** "live2d-" and a model's folder, or the file of the user's own animation. */
  chatBackgroundAnimatedImage?: string | null;
  type: CharacterType;
  imgGenSettings?: CharacterImgGenSettings;

  /** The row id. This and all below are set only on the user's own characters. */
  userCharacterId?: number;
  voiceId?: string | null;
  agentIds?: string[] | null;
  referenceDocIds?: number[];
}
