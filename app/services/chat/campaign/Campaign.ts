export interface CampaignPlayer {
  name: string;
  description: string;
  imageFile?: string;
}

/** A tabletop adventure. The first player is the user's character. */
export interface Campaign {
  id: string;
  name: string;
  description: string;
  /** With it the game master opens the game. */
  firstMessage: string;
  dmInstructions: string;
  players: CampaignPlayer[];
  bgImageFile?: string;
}
