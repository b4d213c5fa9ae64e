import { t } from '../../../i18n/translation.ts';
import { AVAILABLE_LANGUAGE_PAIRS } from '../../../models/languagePairs.ts';
import { matchesSearch } from '../../utils/text.ts';
import { OpusMTService, type TranslationPairInfo } from './OpusMTService.ts';

/** A language pair to choose, with translated names. */
export interface PairChoice extends TranslationPairInfo {
  pair: string;
  isDownloaded: boolean;
}

/** All pairs: downloaded ones first, then sorted by language codes. */
export function listPairs(downloadedPairs: readonly string[]): PairChoice[] {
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

/** Each word of the query must match one of the two names. */
export function searchPairs(pairs: readonly PairChoice[], query: string): readonly PairChoice[] {
  const words = query.split(' ');
  return pairs.filter(({ fromLangName, toLangName }) =>
    words.every((word) => matchesSearch(word, fromLangName, toLangName)),
  );
}
