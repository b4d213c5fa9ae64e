import { useEffect, useState } from 'react';
import { useTranslation } from '../../components/text/Translation.tsx';
import type { Character } from '../../models/characters/Character.ts';
import { type CharacterStatistics, readStatistics } from '../../services/characters/list/readStatistics.ts';
import { tell } from '../../services/utils/alerts.ts';
import { messageOf } from '../../services/utils/errors.ts';

const NOTHING_YET: CharacterStatistics = {
  messages: 0,
  chats: 0,
  memories: 0,
  agents: 0,
  documents: 0,
  enabledApps: [],
};

export function useStatistics(character: Character): CharacterStatistics {
  const { t } = useTranslation();
  const [statistics, setStatistics] = useState(NOTHING_YET);
  useEffect(() => {
    let current = true;
    readStatistics(character, (part) => {
      if (current) setStatistics((known) => ({ ...known, ...part }));
    }).catch((error) => {
      if (!current) return;
      tell(t('Error'), `Failed to load character statistics. Error: ${messageOf(error)}`);
    });
    return () => {
      current = false;
    };
  }, [character, t]);
  return statistics;
}
