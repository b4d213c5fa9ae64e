import { useEffect, useState } from 'react';
import type { Character } from '../../models/characters/Character.ts';
import { type CharacterStatistics, readStatistics } from '../../services/characters/list/readStatistics.ts';
import { tell } from '../../services/utils/alerts.ts';

const NOTHING_YET: CharacterStatistics = {
  messages: 0,
  chats: 0,
  memories: 0,
  agents: 0,
  documents: 0,
  enabledApps: [],
};

export function useStatistics(character: Character): CharacterStatistics {
  const [statistics, setStatistics] = useState(NOTHING_YET);
  useEffect(() => {
    let current = true;
    readStatistics(character, (part) => {
      if (current) setStatistics((known) => ({ ...known, ...part }));
    }).catch((error) => {
      if (!current) return;
      tell('Error', 'Failed to load character statistics. Error: {{error}}', { error });
    });
    return () => {
      current = false;
    };
  }, [character]);
  return statistics;
}
