const UNSPACED =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;
const HAN = /^\p{Script=Han}+$/u;
const KANA = /[\p{Script=Hiragana}\p{Script=Katakana}]/u;
/** Japanese endings and particles. */
const PARTICLE = /^\p{Script=Hiragana}{1,3}$/u;
/** Words too common to search for. */
const STOP_WORDS = new Set(
  '我 你 您 他 她 它 我们 你们 他们 我的 你的 他的 她的 的 了 是 在 有 和 不 也 都 就 很 要 会 去 说 吗 呢 吧 啊 这 那 这个 那个 什么 一个 一 上 个 没 没有 还 私 僕 俺 君 彼 彼女 何'.split(
    ' ',
  ),
);
const MAX_WORDS = 30;

/**
 * The words of a text in a script without spaces between words, such as Japanese; a full-text index would take whole
 * sentences for words. Empty for all other texts.
 */
export function unspacedWords(text: string): string[] {
  if (!UNSPACED.test(text)) return [];
  const segments = new Intl.Segmenter(undefined, { granularity: 'word' }).segment(text.toLowerCase());
  const found = Array.from(segments)
    .filter(({ isWordLike, segment }) => isWordLike && !PARTICLE.test(segment) && !STOP_WORDS.has(segment))
    .map(({ segment }) => segment);
  // Chinese words are often cut in the wrong place, so each of their characters is searched for too.
  const characters = KANA.test(text) ? [] : found.filter((word) => HAN.test(word)).flatMap((word) => [...word]);
  const words = [...found, ...characters.filter((character) => !STOP_WORDS.has(character))];
  return [...new Set(words)].slice(0, MAX_WORDS);
}
