const UNSPACED =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;
const HAN = /^\p{Script=Han}+$/u;
const KANA = /[\p{Script=Hiragana}\p{Script=Katakana}]/u;
/** Japanese endings and particles of one letter. */
const PARTICLE = /^\p{Script=Hiragana}$/u;
/** Words too common to search for, and pieces into which Japanese endings are cut. */
const STOP_WORDS = new Set(
  `我 你 您 他 她 它 我们 你们 他们 我的 你的 他的 她的 的 了 是 在 有 和 不 也 都 就 很 要 会 去 说 吗 呢 吧 啊 这 那 这个 那个
  什么 一个 一 上 个 没 没有 还 私 僕 俺 君 彼 彼女 何
  あげる あそこ あちら あっ あと あなた あの あまり あり ありま ある あれ あんな いい いいえ いか いくら いちど いつ いつか いつも
  いて いま いや いる いるか いた うち えて おい おく おれ かかる かけ かし かな かなり かも から がち きた きっと きて くだ ください
  くらい くる くれ くれる くん けど けれど こう ここ こちら こと ことに この ごと これ ごく ごろ こんな さい さっき さま さらに さん
  しか しく した したら して しな しま しまい しまう しまっ しめ しょう しよう じゃ じゃあ すぎ すぎる すぐ すごく すでに すべて する
  すると せる せん そう そうだ そこ そして そちら その そば それ そんな たい たく たくさん だけ だけど たち だっ だった たび たぶん
  ため たよ たら だから たり だれ たん ちゃ ちゃん ちゃんと ちょっと つい ついて つけ って っけ つもり てい てく です ですが てた てる
  てるよ でき できた できる でし でしょ では でも とか とき ときの どう どうか どうぞ どうも とこ どこ どこか ところ どちら とても
  どの とも とり どれ どんな ない なあ なか なかっ ながら なく なし なぜ なっ など なに なにか なので なり なら なる なん なんか なんて なんで
  にし には によ による ねえ のに ので のみ はい ばかり はず べき べた ほか ほかに ほしい ぼく ほど ほら ほんと まあ まし ます まず また
  まだ まっ まで まとめ まま まれ ませ みた みたい みんな もう もし もっと もの ものの やすい やっぱ やめ よい よう ように よく よね より
  よる らい らしい られ られる れた れて れる わか わかっ わかり わかる わけ わた わたし わな わり んだ んで んです`.split(
    /\s+/,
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
