/** Signs next to a number, which are spoken: "5 %", "$3", "2 + 2", "-4", "1/2". */
const BESIDE_A_NUMBER =
  /(?<=\d)\/(?=\d)|(?<=\d\s?)[%‰°\p{Sc}+=×÷±−]|[\p{Sc}+±−](?=\s?\d)|(?<!\S)-(?=\d)|(?<=\d\s)-(?=\s\d)/u;
/** Other signs, and combining marks without a letter. */
const UNSPOKEN = /[^\p{L}\p{N}\p{M}\s.,!?']\p{M}*|(?<![\p{L}\p{M}])\p{M}+/u;
const UNSPOKEN_OR_NOT = new RegExp(`(${BESIDE_A_NUMBER.source})|${UNSPOKEN.source}`, 'gu');
const DROPPED = '\0';
/** Of "[words](address)" only the words are spoken. */
const LINK = /!?\[([^[\]]*)\]\((?:[^()\s]|\([^()\s]*\))*\)/g;

/** Punctuation of other scripts, converted for voices. */
const MARKS: Record<string, string> = {
  ...{ '。': '. ', '।': '. ', '۔': '. ', '…': '... ' },
  ...{ '！': '! ', '？': '? ', '؟': '? ' },
  ...{ '，': ', ', '、': ', ', '،': ', ' },
};
const MARK = new RegExp(`[${Object.keys(MARKS).join('')}]`, 'g');

/** Removes what voices can't speak. Returns "" for texts without letters and digits. */
export function speakableText(text: string): string {
  const spoken = text
    .normalize('NFC')
    .replace(LINK, '$1')
    .replace(/(?<=\d)\*(?=\d)/g, '×')
    // Table cells are separated by commas.
    .replace(/(?<=[^\s|])[^\S\n]*\|[^\S\n]*(?=[^\s|])/g, ', ')
    .replace(/\p{Cf}/gu, '')
    .replaceAll('’', "'")
    .replace(MARK, (mark) => MARKS[mark] ?? '')
    .replace(UNSPOKEN_OR_NOT, (_, isSpoken?: string) => isSpoken ?? DROPPED)
    .replace(/(?<=[\p{L}\p{M}\p{N}])\0+(?=[\p{L}\p{N}])/gu, ' ')
    .replaceAll(DROPPED, '')
    .replace(/\s+/g, ' ')
    .trim();
  return /[\p{L}\p{N}]/u.test(spoken) ? spoken : '';
}
