/*
 * Works out which language pairs are on offer but not yet downloaded, and hands the licences of
 * their archives to one list. The pairs come from the text translation and, when chat languages
 * are set, from the chat translation as well. Since all three stores are subscribed to, the
 * licences of a pair disappear once its download is recorded.
 */
import { useStore } from 'zustand';
import { Licences } from '../../components/text/Licences.tsx';
import { TRANSLATOR_ARCHIVE } from '../../config/downloads.ts';
import { AVAILABLE_LANGUAGE_PAIRS } from '../../models/languagePairs.ts';
import { licencesOfArchive } from '../../services/downloads/downloadSources.ts';
import { type ChatTranslation, pairsOf } from '../../services/voice/translation/ChatTranslation.ts';
import type { PairModels } from '../../services/voice/translation/PairModels.ts';
import type { TextTranslation } from '../../services/voice/translation/TextTranslation.ts';

interface Props {
  text: TextTranslation;
  chats: ChatTranslation;
  models: PairModels;
}

/** Licences of all language pairs that can be downloaded on this screen. */
export function PairLicences({ text, chats, models }: Props) {
  const { pair } = useStore(text.state);
  const { languages } = useStore(chats.state);
  // While downloadedPairs is undefined, every available pair counts as downloaded, so offered is
  // empty and no licence shows before the list is known.
  const { downloadedPairs = AVAILABLE_LANGUAGE_PAIRS } = useStore(models.state);
  const shown = languages ? [pair, ...pairsOf(languages)] : [pair];
  const offered = shown.filter((one) => AVAILABLE_LANGUAGE_PAIRS.includes(one) && !downloadedPairs.includes(one));
  // The set keeps one entry per identical value, which matters when the text pair is also a chat
  // pair.
  const licences = new Set(offered.flatMap((one) => licencesOfArchive(TRANSLATOR_ARCHIVE + one)));
  return <Licences of={[...licences]} />;
}
