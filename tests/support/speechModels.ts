/*
 * Builds tiny ONNX speech models by hand, and the sound to test them with, so that the real speech
 * engine runs without trained weights. The voices turn their input into plain tones. The
 * recognisers go the other way: a matrix links single frequency bands to words, and the louder
 * band wins. Each builder returns file contents by relative path, which `below` moves into a
 * folder and `installAppData` writes to disk.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { FLOAT, type Graph, INT64, node, onnxFile, tensor, value } from '../../phone/device/onnx/onnxFile.ts';
import { block } from '../../phone/device/onnx/protobuf.ts';

/** File contents by path. */
type Files = Record<string, Uint8Array | string>;

export const VOICE_RATE = 16000;
/** 60 ms. */
const TONE = 960;
/** The path in Debian. Published voices include these files. */
export const ESPEAK_DATA = '/usr/lib/x86_64-linux-gnu/espeak-ng-data';

const PHONEMES =
  ' !\'(),-.:;?abcdefhijklmnopqrstuvwxyzæçðøħŋœǀɐɑɒɓɔɕɖɗɘəɚɛɜɞɟɠɡɢɣɤɥɦɧɨɪɫɬɭɮɯɰɱɲɳɴɵɶɸɹɺɻɽɾʀʁʂʃʄʈʉʊʋʌʍʎʏʐʑʒʔʕʘʙʛʜʝʟʡʢʲˈˌːˑ˞βθχᵻⱱ0123456789̧̪̯̩ʰˤε↓#"↑̺̻g';

/** A model with the metadata that sherpa needs. */
function described(graph: Graph, description: Record<string, string | number>): Uint8Array {
  // An ONNX model keeps its metadata in field 14, each entry with its key in field 1 and its value
  // in field 2. Numbers are stored as text.
  const entries = Object.entries(description).flatMap(([key, text]) =>
    block(14, [...block(1, key), ...block(2, String(text))]),
  );
  // Fields of a protobuf message may come in any order, so the entries can simply follow the
  // finished model.
  return Buffer.concat([onnxFile(graph), ...entries]);
}

/**
 * One line for each token with its position as the id, such as "^ 1". The order of the tokens is
 * therefore part of each model.
 */
const tokenList = (tokens: Iterable<string>) => `${[...tokens].map((token, id) => `${token} ${id}`).join('\n')}\n`;

/**
 * The three special tokens take the ids 0 to 2, so the space gets 3 and "!" gets 4. The set keeps
 * a repeated character from getting two ids.
 */
const PIPER_TOKENS = tokenList(['_', '^', '$', ...new Set(PHONEMES)]);

/** A tiny Piper voice. Each phoneme is a tone of 60 ms. */
export function piperVoice(modelName: string): Files {
  // 2π times the time in seconds; multiplied by a frequency, it gives the phase of the tone.
  const seconds = Float32Array.from({ length: TONE }, (_, at) => (2 * Math.PI * at) / VOICE_RATE);
  // Rises from 0 to 0.5 and falls back, so that neighbouring tones meet near silence without a
  // click.
  const envelope = Float32Array.from({ length: TONE }, (_, at) => 0.5 * Math.sin((Math.PI * at) / TONE));
  // The pitch is 150 + 12 × id: id 10 sounds at 270 Hz. Each id becomes a row of 960 samples, and
  // the last step joins the rows, so ten ids give 9,600 samples or 0.6 s. No node reads
  // `input_lengths` or `scales`, so they don't change the sound.
  const model = described(
    {
      operations: 15,
      inputs: [value('input', INT64, ['b', 'n']), value('input_lengths', INT64, ['b']), value('scales', FLOAT, [3])],
      outputs: [value('output', FLOAT, ['b', 1, 'time'])],
      constants: [
        tensor('seconds', FLOAT, [TONE], seconds),
        tensor('envelope', FLOAT, [TONE], envelope),
        tensor('lowest', FLOAT, [1], [150]),
        tensor('step', FLOAT, [1], [12]),
        tensor('last', INT64, [1], [2]),
        tensor('flat', INT64, [3], [1, 1, -1]),
      ],
      nodes: [
        node('Cast', ['input'], ['phonemes'], { to: { int: FLOAT } }),
        node('Mul', ['phonemes', 'step'], ['above']),
        node('Add', ['above', 'lowest'], ['hertz']),
        node('Unsqueeze', ['hertz', 'last'], ['column']),
        node('Mul', ['column', 'seconds'], ['phase']),
        node('Sin', ['phase'], ['tone']),
        node('Mul', ['tone', 'envelope'], ['shaped']),
        node('Reshape', ['shaped', 'flat'], ['output']),
      ],
    },
    {
      model_type: 'vits',
      comment: 'piper',
      language: 'English',
      voice: 'en-us',
      has_espeak: 1,
      n_speakers: 1,
      sample_rate: VOICE_RATE,
    },
  );
  return { [modelName]: model, 'tokens.txt': PIPER_TOKENS };
}

/** A tiny Kokoro voice with two speakers. Each has one tone, and the first one is lower. */
export function kokoroVoice(): Files {
  // The size of one speaker's style table, the product of the `style_dim` below: 130,560 numbers.
  const styles = 510 * 256;
  // The whole table of a speaker holds its frequency, 200 or 400 Hz, so it doesn't matter which
  // row the engine picks.
  const speakers = new Float32Array(2 * styles).fill(200, 0, styles).fill(400, styles);
  // The slice takes the first number of the style as the frequency. The output is always one
  // second long, since neither the tokens nor the speed are used.
  const model = described(
    {
      inputs: [value('tokens', INT64, [1, 'n']), value('style', FLOAT, [1, 256]), value('speed', FLOAT, [1])],
      outputs: [value('audio', FLOAT, ['time'])],
      constants: [
        tensor(
          'turns',
          FLOAT,
          [VOICE_RATE, 1],
          Float32Array.from({ length: VOICE_RATE }, (_, at) => (2 * Math.PI * at) / VOICE_RATE),
        ),
        tensor('first', INT64, [1], [0]),
        tensor('second', INT64, [1], [1]),
        tensor('flat', INT64, [1], [-1]),
      ],
      nodes: [
        node('Slice', ['style', 'first', 'second', 'second'], ['hertz']),
        node('Mul', ['turns', 'hertz'], ['phase']),
        node('Sin', ['phase'], ['tone']),
        node('Reshape', ['tone', 'flat'], ['audio']),
      ],
    },
    {
      model_type: 'kokoro',
      language: 'English',
      voice: 'en-us',
      has_espeak: 1,
      version: 1,
      n_speakers: 2,
      style_dim: '510,1,256',
      sample_rate: VOICE_RATE,
    },
  );
  // The voices are the bare 32-bit floats, one speaker after the other without a header.
  return { 'model.onnx': model, 'tokens.txt': PIPER_TOKENS, 'voices.bin': new Uint8Array(speakers.buffer) };
}

/** A tiny streaming recogniser. A tone of 500 Hz means "hello", and one of 2,000 Hz "world". */
export function streamingRecogniser(): Files {
  // The position is the id, which the matrices below rely on: 3 is "hello" and 4 is "world".
  const tokens = ['<blk>', '<sos/eos>', '<unk>', '▁hello', '▁world'];
  const size = tokens.length;
  // One row for each of the 80 bands and one column for each token; a cell is at band × size +
  // token.
  const evidence = new Float32Array(80 * size);
  // Band 16 counts for "hello", at index 16 × 5 + 3 = 83, and band 43 for "world", at 219.
  evidence[16 * size + 3] = 1;
  evidence[43 * size + 4] = 1;
  // No word is repeated.
  const before = new Float32Array(size * size);
  // The row is the previous token and the column the next one. The loop starts at 1 because the
  // blank, token 0, must be able to follow itself.
  for (let token = 1; token < size; token++) before[token * size + token] = -1000;
  // Averages each band over time and adds the bias. A word starts at 2 and the blank at 0, so a
  // word wins if its band averages above -2: an average of 1 gives 3, and one of -10 gives -8. The
  // -99 keeps the special tokens out. The states pass through unchanged, so no chunk affects the
  // next one.
  const encoder = described(
    {
      operations: 13,
      inputs: [value('x', FLOAT, ['N', 'T', 80]), value('h', FLOAT, [1, 'N', 1]), value('c', FLOAT, [1, 'N', 1])],
      outputs: [
        value('encoder_out', FLOAT, ['N', 1, size]),
        value('next_h', FLOAT, [1, 'N', 1]),
        value('next_c', FLOAT, [1, 'N', 1]),
      ],
      constants: [tensor('evidence', FLOAT, [80, size], evidence), tensor('bias', FLOAT, [size], [0, -99, -99, 2, 2])],
      nodes: [
        node('ReduceMean', ['x'], ['mean'], { axes: { ints: [1] }, keepdims: { int: 1 } }),
        node('MatMul', ['mean', 'evidence'], ['found']),
        node('Add', ['found', 'bias'], ['encoder_out']),
        node('Identity', ['h'], ['next_h']),
        node('Identity', ['c'], ['next_c']),
      ],
    },
    { model_type: 'lstm', num_encoder_layers: 1, T: 9, decode_chunk_len: 4, rnn_hidden_size: 1, d_model: 1 },
  );
  // Looks up the row of the previous token, which holds zeros except for the penalty on that same
  // token.
  const decoder = described(
    {
      operations: 13,
      inputs: [value('y', INT64, ['N', 1])],
      outputs: [value('decoder_out', FLOAT, ['N', size])],
      constants: [tensor('before', FLOAT, [size, size], before), tensor('last', INT64, [1], [1])],
      nodes: [node('Squeeze', ['y', 'last'], ['token']), node('Gather', ['before', 'token'], ['decoder_out'])],
    },
    { vocab_size: size, context_size: 1 },
  );
  // The sum decides. After "hello", a score of 3 for the same word drops to -997, and the blank
  // wins.
  const joiner = described(
    {
      operations: 13,
      inputs: [value('encoder_out', FLOAT, ['N', size]), value('decoder_out', FLOAT, ['N', size])],
      outputs: [value('logit', FLOAT, ['N', size])],
      nodes: [node('Add', ['encoder_out', 'decoder_out'], ['logit'])],
    },
    { joiner_dim: size },
  );
  return {
    'en_encoder.onnx': encoder,
    'en_decoder.onnx': decoder,
    'en_joiner.onnx': joiner,
    'en_tokens.txt': tokenList(tokens),
  };
}

/** A tiny Whisper model. The same tones mean "Hello." and "World.". */
export function whisperModel(stem: string): Files {
  // These positions must agree with the ids in the metadata below, such as `eot: 2`, `sot: 3` and
  // `no_timestamps: 7`.
  const tokens = [
    ' Hello.',
    ' World.',
    '<eot>',
    '<sot>',
    '<translate>',
    '<transcribe>',
    '<nospeech>',
    '<notimestamps>',
    '<|0.00|>',
  ];
  const size = tokens.length;
  const evidence = new Float32Array(80 * size);
  // Band 12 counts for " Hello." and band 44 for " World.".
  evidence[12 * size] = 1;
  evidence[44 * size + 1] = 1;
  // Scores of the next token, with a row for the current one. At -50, a token loses to whatever is
  // raised below.
  const next = new Float32Array(size * size).fill(-50);
  const listens = new Float32Array(size * size);
  // After either word the end token gets 10, so the text stops after one word.
  for (let token = 0; token < size; token++) next[token * size + 2] = token < 2 ? 10 : -50;
  for (const word of [0, 1]) {
    // After token 7 both words start at 0, far above the rest, and `listens` lets the sound decide
    // between them. With 1.2 for " Hello." and -0.5 for " World.", the first is chosen.
    next[7 * size + word] = 0;
    listens[7 * size + word] = 1;
  }
  // The decoder must take and return these caches in the same shape, so one function declares both
  // sets.
  const caches = (prefix: string) =>
    ['k', 'v'].map((kind) => value(`${prefix}_n_layer_self_${kind}_cache`, FLOAT, [1, 1, 448, 1]));
  // In place of real attention data, these carry one score for each token from the encoder to the
  // decoder.
  const cross = ['k', 'v'].map((kind) => value(`n_layer_cross_${kind}`, FLOAT, [1, 1, 1, size]));
  // Takes the loudest moment of each band, so a tone counts wherever it is in the recording, and
  // short ones aren't thinned out by silence.
  const encoder = described(
    {
      operations: 13,
      inputs: [value('mel', FLOAT, [1, 80, 'T'])],
      outputs: cross,
      constants: [tensor('evidence', FLOAT, [80, size], evidence), tensor('flat', INT64, [4], [1, 1, 1, size])],
      nodes: [
        node('ReduceMax', ['mel'], ['loudest'], { axes: { ints: [2] }, keepdims: { int: 0 } }),
        node('MatMul', ['loudest', 'evidence'], ['found']),
        node('Reshape', ['found', 'flat'], ['n_layer_cross_k']),
        node('Identity', ['n_layer_cross_k'], ['n_layer_cross_v']),
      ],
    },
    {
      model_type: `whisper-${stem}`,
      version: 1,
      n_mels: 80,
      n_audio_ctx: 1500,
      n_text_layer: 1,
      n_text_ctx: 448,
      n_text_state: 1,
      n_vocab: size,
      sot: 3,
      eot: 2,
      blank_id: 0,
      translate: 4,
      transcribe: 5,
      is_multilingual: 0,
      no_timestamps: 7,
      no_speech: 6,
      sot_sequence: 3,
      sot_index: 0,
      sot_lm: 6,
      sot_prev: 6,
      all_language_tokens: 0,
      all_language_codes: 'en',
      non_speech_tokens: 6,
    },
  );
  // Each token gets its row of `next`, plus the heard scores where `listens` is 1, which is only
  // after token 7. The caches are handed on unchanged and no node reads `offset`, so the result
  // depends on the current token alone.
  const decoder = onnxFile({
    operations: 13,
    inputs: [value('tokens', INT64, [1, 'n']), ...caches('in'), ...cross, value('offset', INT64, [1])],
    outputs: [value('logits', FLOAT, [1, 'n', size]), ...caches('out')],
    constants: [
      tensor('next', FLOAT, [size, size], next),
      tensor('listens', FLOAT, [size, size], listens),
      tensor('flat', INT64, [1], [size]),
    ],
    nodes: [
      node('Gather', ['next', 'tokens'], ['expected']),
      node('Gather', ['listens', 'tokens'], ['attention']),
      node('Reshape', ['n_layer_cross_k', 'flat'], ['heard']),
      node('Mul', ['attention', 'heard'], ['counted']),
      node('Add', ['expected', 'counted'], ['logits']),
      ...['k', 'v'].map((kind) =>
        node('Identity', [`in_n_layer_self_${kind}_cache`], [`out_n_layer_self_${kind}_cache`]),
      ),
    ],
  });
  return {
    [`${stem}-encoder.int8.onnx`]: encoder,
    [`${stem}-decoder.int8.onnx`]: decoder,
    [`${stem}-tokens.txt`]: tokenList(tokens.map((token) => Buffer.from(token).toString('base64'))),
  };
}

/** All data of the voice chat. */
export function voiceChatData(): Files {
  return {
    ...below('kroko-en', streamingRecogniser()),
    ...below('sherpa-onnx-whisper-tiny.en', whisperModel('tiny.en')),
  };
}

export const below = (folder: string, files: Files): Files =>
  Object.fromEntries(Object.entries(files).map(([path, content]) => [`${folder}/${path}`, content]));

/** Writes the files to the folder of the mini-app. */
export async function installAppData(dataFolder: string, files: Files): Promise<void> {
  for (const [path, content] of Object.entries(files)) {
    const target = join(dataFolder, 'roots/documents/app-data', path);
    // Paths may contain folders, and several files share one; `recursive` accepts a folder that
    // exists.
    await mkdir(dirname(target), { recursive: true });
    await writeFile(target, content);
  }
}

/** Speech for the recognisers: a tone of this frequency in Hertz, or 0 for silence. */
export function tones(...parts: [hertz: number, seconds: number][]): Int16Array {
  // Half a second gives 8,000 samples. At 0 Hz each sine is 0, which is silence. Each part starts
  // again at phase 0.
  return Int16Array.from(
    parts.flatMap(([hertz, seconds]) =>
      Array.from({ length: seconds * 16000 }, (_, at) => 9000 * Math.sin((2 * Math.PI * hertz * at) / 16000)),
    ),
  );
}

/**
 * A WAV file with the usual header of 44 bytes. The options only describe the samples and convert
 * nothing, so they must fit the data; with two channels, the samples have to alternate.
 */
export function wavFile(samples: Int16Array, { rate = 16000, channels = 1, bits = 16 } = {}): Buffer {
  const head = Buffer.alloc(44);
  // The four spaces hold the place of the size, which the next line writes.
  head.write('RIFF    WAVEfmt ', 'latin1');
  // This size leaves out the first 8 bytes of the file: 44 - 8 = 36, plus the samples.
  head.writeUInt32LE(36 + samples.byteLength, 4);
  head.writeUInt32LE(16, 16);
  // Format 1 is uncompressed PCM.
  head.writeUInt16LE(1, 20);
  head.writeUInt16LE(channels, 22);
  head.writeUInt32LE(rate, 24);
  // Bytes per second, 32,000 with the defaults; the next field is the bytes of one sample across
  // all channels, here 2.
  head.writeUInt32LE((rate * channels * bits) / 8, 28);
  head.writeUInt16LE((channels * bits) / 8, 32);
  head.writeUInt16LE(bits, 34);
  head.write('data', 36, 'latin1');
  head.writeUInt32LE(samples.byteLength, 40);
  // Offset and length matter if `samples` is a section of a larger buffer, which would otherwise
  // be written whole.
  return Buffer.concat([head, new Uint8Array(samples.buffer, samples.byteOffset, samples.byteLength)]);
}
