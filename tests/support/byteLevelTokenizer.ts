export const MARKS = ['<s>', '<pad>', '</s>', '<unk>'];

/** Single bytes, and all beginnings of each word with its preceding space. */
export function byteLevelWords(words: string[]): { vocabulary: string[]; merges: string[] } {
  const vocabulary = [...MARKS, ...byteNames()];
  const merges: string[] = [];
  for (const word of words) {
    let start = 'Ġ';
    for (const letter of word) {
      const merge = `${start} ${letter}`;
      start += letter;
      if (merges.includes(merge)) continue;
      merges.push(merge);
      vocabulary.push(start);
    }
  }
  return { vocabulary, merges };
}

/** Printable bytes stay unchanged, and the others are mapped to characters from 256 on. */
function byteNames(): string[] {
  const prints = (byte: number) => (byte > 32 && byte < 127) || (byte > 160 && byte !== 173);
  let next = 256;
  return Array.from({ length: 256 }, (_, byte) => String.fromCharCode(prints(byte) ? byte : next++));
}

/** The tokenizer file for models such as RoBERTa and BART. */
export function byteLevelTokenizer(vocabulary: string[], merges: string[]) {
  const flags = { single_word: false, lstrip: false, rstrip: false, normalized: false, special: true };
  return {
    version: '1.0',
    truncation: null,
    padding: null,
    added_tokens: MARKS.map((content, id) => ({ id, content, ...flags })),
    normalizer: null,
    pre_tokenizer: { type: 'ByteLevel', add_prefix_space: false, trim_offsets: true, use_regex: true },
    post_processor: {
      type: 'RobertaProcessing',
      sep: ['</s>', 2],
      cls: ['<s>', 0],
      trim_offsets: true,
      add_prefix_space: false,
    },
    decoder: { type: 'ByteLevel', add_prefix_space: true, trim_offsets: true, use_regex: true },
    model: {
      type: 'BPE',
      dropout: null,
      unk_token: null,
      continuing_subword_prefix: '',
      end_of_word_suffix: '',
      fuse_unk: false,
      byte_fallback: false,
      vocab: Object.fromEntries(vocabulary.map((token, id) => [token, id])),
      merges,
    },
  };
}
