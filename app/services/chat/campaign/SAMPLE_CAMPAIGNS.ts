import type { Campaign } from './Campaign.ts';

/** To begin with. */
export const SAMPLE_CAMPAIGNS: readonly Campaign[] = [
  {
    id: '4',
    name: 'The Sunken City of Zylos',
    description: 'A drowned city glows beneath the waves. Find out who lit it.',
    dmInstructions: 'Let the players explore the ruins, and make air, light and old machines matter.',
    firstMessage:
      'Your diving bell settles on a marble street, forty fathoms down. In one window, behind the weeds, a lamp is burning...',
    players: [{ name: 'Adventurer', description: 'A curious diver with a good knife and a bad map.' }],
  },
  {
    id: '5',
    name: "Beginner's Quest: Goblin Trouble",
    description: 'Goblins have taken every pie in the village. Get them back.',
    dmInstructions: 'Explain each choice in simple words, and forgive mistakes: this is a first adventure.',
    firstMessage:
      'The baker of Little Wick grabs your sleeve. "You look brave," she says, and points at a trail of crumbs into the woods...',
    players: [{ name: 'Newbie', description: 'A farmhand with a borrowed sword.' }],
  },
  {
    id: '6',
    name: 'Court of Whispers',
    description: 'The queen trusts nobody tonight. Earn a secret before dawn.',
    dmInstructions: 'Give every courtier a secret and a price, and let words decide more than swords.',
    firstMessage:
      'The music stops as you enter the hall of mirrors. A page slips a folded note into your glove and is gone...',
    players: [{ name: 'Diplomat', description: 'An envoy who hears more than he says.' }],
  },
];
