/** Signs that are read aloud because of the number beside them: "5 %", "$3", "2 + 2", "-4", "1/2". */
const BESIDE_A_NUMBER =
  /(?<=\d)\/(?=\d)|(?<=\d\s?)[%‰°\p{Sc}+=×÷±−]|[\p{Sc}+±−](?=\s?\d)|(?<!\S)-(?=\d)|(?<=\d\s)-(?=\s\d)/u;
/** A sign with the marks that belong to it, and marks that belong to no letter. */
const UNSPOKEN = /[^\p{L}\p{N}\p{M}\s.,!?']\p{M}*|(?<![\p{L}\p{M}])\p{M}+/u;
const UNSPOKEN_OR_NOT = new RegExp(`(${BESIDE_A_NUMBER.source})|${UNSPOKEN.source}`, 'gu');
const DROPPED = '\0';
/** "[words](address)": only the words are drawn. */
const LINK = /!?\[([^\]]*)\]\((?:[^()\s]|\([^()\s]*\))*\)/g;

/** Marks of other scripts, and how voices know them. */
const MARKS: Record<string, string> = {
  ...{ '。': '. ', '।': '. ', '۔': '. ', '…': '... ' },
  ...{ '！': '! ', '？': '? ', '؟': '? ' },
  ...{ '，': ', ', '、': ', ', '،': ', ' },
};
const MARK = new RegExp(`[${Object.keys(MARKS).join('')}]`, 'g');

/** What a voice can say of a text; "" when there is no letter or digit in it. */
export function speakableText(text: string): string {
  const spoken = text
    .normalize('NFC')
    .replace(LINK, '$1')
    .replace(/(?<=\d)\*(?=\d)/g, '×')
    // Between the cells of a table.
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
