import { AVAILABLE_LANGUAGE_PAIRS } from '../../../models/languagePairs.ts';
import { isFound } from '../../utils/text.ts';
import { OpusMTService, type TranslationPairInfo } from './OpusMTService.ts';

/** One direction to choose, its languages named as the user knows them. */
export interface PairChoice extends TranslationPairInfo {
  pair: string;
  isDownloaded: boolean;
}

/** Those that are there come first, then by their codes. */
export function listPairs(downloadedPairs: readonly string[], t: (text: string) => string): PairChoice[] {
  const rank = ({ isDownloaded, fromLang, toLang }: PairChoice) => `${isDownloaded ? 0 : 1} ${fromLang} ${toLang}`;
  return AVAILABLE_LANGUAGE_PAIRS.map((pair) => {
    const names = OpusMTService.getModelFromPair(pair);
    return {
      ...names,
      fromLangName: t(names.fromLangName),
      toLangName: t(names.toLangName),
      pair,
      isDownloaded: downloadedPairs.includes(pair),
    };
  }).sort((a, b) => (rank(a) < rank(b) ? -1 : 1));
}

/** Each word stands in one of the two names. */
export function searchPairs(pairs: readonly PairChoice[], query: string): readonly PairChoice[] {
  const words = query.split(' ');
  return pairs.filter(({ fromLangName, toLangName }) => words.every((word) => isFound(word, fromLangName, toLangName)));
}
