import { phone } from '../../../../phone/ports/phone.ts';
import type { ChatState } from '../turns/ChatState.ts';
import type { Campaign } from './Campaign.ts';

export const CAMPAIGN_GAME = 'campaign_game';

/** The running game, which goes on at the next visit. */
export interface KeptGame extends Pick<ChatState, 'entries' | 'inputText'> {
  campaign: Campaign;
}

export async function readKeptGame(): Promise<KeptGame | null> {
  try {
    return JSON.parse((await phone.store.get(CAMPAIGN_GAME)) ?? 'null');
  } catch (error) {
    console.error('The last tabletop game could not be read:', error);
    return null;
  }
}
