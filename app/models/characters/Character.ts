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
  /** An example of what the user might write. */
  mes_example: string;
  tags: string[];
  creator: string;
  creator_notes: string;
  character_version: string;
  system_prompt: string;
  post_history_instructions: string;
  extensions: Record<string, unknown>;
  /** On cards made by the user: where the card comes from. */
  source?: string;
  /** What a card from elsewhere says beside that: a lorebook, rules, example talk. Nothing acts on it; it goes out again. */
  unused?: Record<string, unknown>;
}

/** "dm" leads a tabletop campaign; "roleplay" stands for a whole scene. */
export type CharacterType = 'assistant' | 'preset' | 'dm' | 'live2d' | 'user' | 'roleplay';

export interface CharacterImgGenSettings {
  sdModel: SDModel;
  allowSendImg: boolean;
  alwaysIncludeCharDescInImgPrompt: boolean;
  /** Phrases joined with ","; "" means the default list. */
  imgGenFallbackPhrase: string;
  promptPrefix: string;
}

/** One chat partner of any kind. Pictures are asset names or "file://" addresses. */
export interface Character {
  /** A lower-case name, or "custom-" and the row id of a character the user made. */
  id: string;
  charCard: CharacterCard;
  imageName: string;
  backgroundImageName: string;
  /** A picture, "none", or "rive-" and the name of an animated background. */
  chatBackgroundImage: string;
  /** "live2d-" and a model's folder, or the file of an animation the user added. */
  chatBackgroundAnimatedImage?: string | null;
  type: CharacterType;
  imgGenSettings?: CharacterImgGenSettings;

  /** The row id; set, like all below, on characters the user made. */
  userCharacterId?: number;
  voiceId?: string | null;
  agentIds?: string[] | null;
  referenceDocIds?: number[];
}
