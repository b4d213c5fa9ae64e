/** Public sources of the app's data. They are used if no download server is configured. */

export interface PublicFile {
  url: string;
  /** Expected hash. A file with another one is rejected. */
  sha256?: string;
}

/** A file for an archive that the app creates itself. */
export type ArchivePart = PublicFile &
  (
    | { path: string }
    /** For ZIP archives: the files to extract, with their target paths. */
    | { members: Record<string, string> }
    /** For weights of a text classifier: the target path of the converted model. */
    | { classifier: string }
  );

/** A ".tar.bz2" archive with one folder for the data of the mini-app. The folder must contain these files. */
export interface PackedFolder extends PublicFile {
  folder: string;
  files: readonly string[];
}

/**
 * Either an archive, the files from which the app creates it, or separately packed folders. The list of files is empty
 * if the mini-app needs no download.
 */
export type ArchiveSource = (PublicFile | { parts: readonly ArchivePart[] } | { folders: readonly PackedFolder[] }) & {
  /** Licences of the data. The user sees them before the download. */
  licences?: readonly Licence[];
  /** Download size in bytes, if it differs from the size in the list of models. */
  size?: number;
};

export interface Licence {
  name: string;
  url: string;
}

export interface ChatModelSource extends PublicFile {
  /** Licence of the model. The user sees it before the download. */
  licence?: Licence;
}

const hub = (repository: string, file: string) => `https://huggingface.co/${repository}/resolve/main/${file}`;

const GEMMA: Licence = { name: 'Gemma Terms of Use', url: 'https://ai.google.dev/gemma/terms' };
const LLAMA_3_1: Licence = {
  name: 'Llama 3.1 Community License',
  url: 'https://www.llama.com/llama3_1/license/',
};
const LLAMA_3_2: Licence = {
  name: 'Llama 3.2 Community License',
  url: 'https://www.llama.com/llama3_2/license/',
};

/** By file name in the models folder. */
export const CHAT_MODELS: Record<string, ChatModelSource> = {
  'gemma-2-2b-it-Q4_K_M.gguf': {
    url: hub('bartowski/gemma-2-2b-it-GGUF', 'gemma-2-2b-it-Q4_K_M.gguf'),
    sha256: 'e0aee85060f168f0f2d8473d7ea41ce2f3230c1bc1374847505ea599288a7787',
    licence: GEMMA,
  },
  'Impish_LLAMA_3B-Q4_K_M.gguf': {
    url: hub('SicariusSicariiStuff/Impish_LLAMA_3B_GGUF', 'Impish_LLAMA_3B-Q4_K_M.gguf'),
    sha256: '77f78ad8624d66a0f695a6b3308beb2b46a579deef105c063cc5ec40a79a26e3',
    licence: LLAMA_3_2,
  },
  'Gemmasutra-Mini-2B-v1-Q4_K_M.gguf': {
    url: hub('TheDrummer/Gemmasutra-Mini-2B-v1-GGUF', 'Gemmasutra-Mini-2B-v1-Q4_K_M.gguf'),
    sha256: '29ba3db911fbadef4452ba757ddd9ce58fb892b7a872f19eefd0743c961797fb',
    licence: GEMMA,
  },
  'Violet_Twilight-v0.2.i1-Q2_K.gguf': {
    url: hub('mradermacher/Violet_Twilight-v0.2-i1-GGUF', 'Violet_Twilight-v0.2.i1-Q2_K.gguf'),
  },
  'Violet_Twilight-v0.2-Q4_0.gguf': {
    url: hub('tensorblock/Violet_Twilight-v0.2-GGUF', 'Violet_Twilight-v0.2-Q4_0.gguf'),
  },
  'gemma-3n-E4B-it-Q4_K_M.gguf': {
    url: hub('unsloth/gemma-3n-E4B-it-GGUF', 'gemma-3n-E4B-it-Q4_K_M.gguf'),
    licence: GEMMA,
  },
  'Wingless_Imp_8B-Q4_K_M.gguf': {
    url: hub('Triangle104/Wingless_Imp_8B-Q4_K_M-GGUF', 'wingless_imp_8b-q4_k_m.gguf'),
    licence: LLAMA_3_1,
  },
  'L3-Rhaenys-8B-Q4_K_M.gguf': {
    url: hub('MaziyarPanahi/L3-Rhaenys-8B-GGUF', 'L3-Rhaenys-8B.Q4_K_M.gguf'),
  },
};

const KROKO = 'csukuangfj/sherpa-onnx-streaming-zipformer-en-kroko-2025-08-06';

/** The models for the second recognition, except the one that is part of the voice chat. */
const WHISPER_SIZES = [
  'tiny',
  'base.en',
  'base',
  'small.en',
  'small',
  'distil-small.en',
  'medium.en',
  'medium',
  'distil-medium.en',
  'large-v1',
  'large-v2',
  'distil-large-v2',
  'large-v3',
  'turbo',
];

const whisper = (size: string, folder = '') =>
  ['encoder.int8.onnx', 'decoder.int8.onnx', 'tokens.txt'].map((file) => ({
    // The files of the newest model have shorter names.
    path: `${folder}${size === 'turbo' ? '' : `${size}-`}${file}`,
    url: hub(`csukuangfj/sherpa-onnx-whisper-${size}`, `${size}-${file}`),
  }));

const packedVoice = (folder: string, ...files: string[]): PackedFolder => ({
  url: `https://github.com/k2-fsa/sherpa-onnx/releases/download/tts-models/${folder}.tar.bz2`,
  folder,
  files: ['tokens.txt', ...files],
});

/** Each voice has its own licence. Some forbid commercial use. */
const piper = (...voices: string[]): ArchiveSource => ({
  folders: voices.map((voice) => packedVoice(`vits-piper-${voice}`, `${voice}.onnx`)),
  licences: voices.map((voice) => {
    const [language = '', name = '', quality] = voice.split('-');
    const url = quality
      ? `https://huggingface.co/rhasspy/piper-voices/blob/main/en/${language}/${name}/${quality}/MODEL_CARD`
      : `https://huggingface.co/csukuangfj/vits-piper-${voice}`;
    return { name: `${name.charAt(0).toUpperCase()}${name.slice(1).replaceAll('_', ' ')}`, url };
  }),
});

const INTENTS = 'qanastek/XLMRoberta-Alexa-Intents-Classification';
const UPSCALER =
  'https://raw.githubusercontent.com/nihui/realsr-ncnn-vulkan/b7f890ee2704ccea76c73d9fd4d5b3298dd1beca/models/models-DF2K';

const SD15 = 'nmkd/stable-diffusion-1.5-onnx-fp16';

/** The version for computers. */
const STABLE_DIFFUSION_1_5: ArchiveSource = {
  parts: [
    ...['text_encoder/model.onnx', 'unet/model.onnx', 'unet/weights.pb', 'vae_decoder/model.onnx'].map((file) => ({
      path: file,
      url: hub(SD15, file),
    })),
    ...['vocab.json', 'merges.txt'].map((file) => ({
      path: `tokenizer/${file}`,
      url: hub('openai/clip-vit-large-patch14', file),
    })),
  ],
  licences: [{ name: 'CreativeML OpenRAIL-M', url: 'https://huggingface.co/spaces/CompVis/stable-diffusion-license' }],
  size: 2_068_000_000,
};

const CC_BY: Licence = { name: 'CC BY 4.0', url: 'https://creativecommons.org/licenses/by/4.0/' };

/** All language pairs have the same structure, but some are not published. */
const translator = (pair: string): ArchiveSource => ({
  // The largest file comes first, because its size is shown.
  parts: ['model.bin', 'config.json', 'shared_vocabulary.json', 'source.spm', 'target.spm'].map((path) => ({
    path,
    url: hub(`manancode/opus-mt-${pair}-ctranslate2-android`, path),
  })),
  licences: [CC_BY],
});

/** By name of the archive without ".zip". A mini-app without an entry can't be installed yet. */
export const ARCHIVES: Record<string, ArchiveSource> = {
  viduvuzureda: {
    parts: [
      {
        path: 'eco.json',
        url: 'https://raw.githubusercontent.com/hayatbiralem/eco.json/8bfcaea75ef550dfd7518fb9c4f98da69700f296/eco.json',
        sha256: 'ea0df3a1b1810d5fb45deed572638e131f0f7a0a5bea3dc56cb1773ab18042a2',
      },
    ],
  },
  'long-term-memory-v4': {
    parts: [
      { path: 'bge_quantized.onnx', url: hub('Xenova/bge-m3', 'onnx/model_quantized.onnx') },
      { path: 'bge-m3-tokenizer.json', url: hub('Xenova/bge-m3', 'tokenizer.json') },
      {
        path: 'gemma3-270m-knowledge-graph-Q8_0.gguf',
        url: hub('ggml-org/gemma-3-270m-it-GGUF', 'gemma-3-270m-it-Q8_0.gguf'),
        sha256: '0ef57d2c838458a1952664260dcba38e5bdda37494f3af732f06e4add24068e3',
      },
      ...[
        'onnx/encoder_model_quantized.onnx',
        'onnx/decoder_model_merged_quantized.onnx',
        'tokenizer.json',
        'vocab.json',
        'merges.txt',
      ].map((file) => ({
        path: `bart-large-cnn/${file.replace('onnx/', '')}`,
        url: hub('Xenova/bart-large-cnn', file),
      })),
    ],
    licences: [GEMMA],
  },
  characterexpressions: {
    parts: [
      {
        path: 'model_quantized.onnx',
        url: hub('SamLowe/roberta-base-go_emotions-onnx', 'onnx/model_quantized.onnx'),
      },
      { path: 'tokenizer.json', url: hub('SamLowe/roberta-base-go_emotions-onnx', 'tokenizer.json') },
    ],
  },
  'mobilevlm-v2': {
    parts: [
      { path: 'mobilevlm2-1.7b.gguf', url: hub('ZiangWu/MobileVLM_V2-1.7B-GGUF', 'ggml-model-q4_k.gguf') },
      { path: 'mmproj-model-f16.gguf', url: hub('ZiangWu/MobileVLM_V2-1.7B-GGUF', 'mmproj-model-f16.gguf') },
    ],
  },
  'voice-chat-v2': {
    parts: [
      { path: 'kroko-en/en_encoder.onnx', url: hub(KROKO, 'encoder.onnx') },
      { path: 'kroko-en/en_decoder.onnx', url: hub(KROKO, 'decoder.onnx') },
      { path: 'kroko-en/en_joiner.onnx', url: hub(KROKO, 'joiner.onnx') },
      { path: 'kroko-en/en_tokens.txt', url: hub(KROKO, 'tokens.txt') },
      ...whisper('tiny.en', 'sherpa-onnx-whisper-tiny.en/'),
    ],
    licences: [{ name: 'Kroko ASR', url: 'https://huggingface.co/spaces/Banafo/Kroko-Streaming-ASR-Python' }],
  },
  ...Object.fromEntries(WHISPER_SIZES.map((size) => [`whisper/whisper-${size}`, { parts: whisper(size) }])),
  kokoro: { folders: [packedVoice('kokoro-en-v0_19', 'model.onnx', 'voices.bin')] },
  'vits-coqui-en-vctk': { folders: [packedVoice('vits-coqui-en-vctk', 'model.onnx')] },
  piper_medium_enUS_v3: piper(
    'en_US-amy-medium',
    'en_US-arctic-medium',
    'en_US-glados',
    'en_US-hfc_male-medium',
    'en_US-joe-medium',
    'en_US-kusal-medium',
    'en_US-l2arctic-medium',
    'en_US-lessac-medium',
    'en_US-libritts_r-medium',
    'en_US-ryan-medium',
  ),
  // The seventh voice, "en_GB-moorlark-amy", is not available.
  piper_medium_enGB: piper(
    'en_GB-alan-medium',
    'en_GB-alba-medium',
    'en_GB-aru-medium',
    'en_GB-jenny_dioco-medium',
    'en_GB-northern_english_male-medium',
    'en_GB-semaine-medium',
  ),
  piper_high: piper('en_US-lessac-high', 'en_GB-cori-high', 'en_US-ryan-high', 'en_US-ljspeech-high'),
  upscaler: {
    parts: [
      { path: 'realsr_x4.param', url: `${UPSCALER}/x4.param` },
      { path: 'realsr_x4.bin', url: `${UPSCALER}/x4.bin` },
      {
        url: 'https://github.com/tumuyan/RealSR-NCNN-Android/releases/download/1.11.1/assets.zip',
        members: {
          'realsr/models-Real-ESRGANv3-anime/x4.param': 'realesrganv3_anime_x4.param',
          'realsr/models-Real-ESRGANv3-anime/x4.bin': 'realesrganv3_anime_x4.bin',
          'realsr/models-Real-ESRGAN/x4.param': 'realesrgan_x4.param',
          'realsr/models-Real-ESRGAN/x4.bin': 'realesrgan_x4.bin',
        },
      },
    ],
  },
  // Image models are downloaded one by one.
  sd: { parts: [] },
  'sd/sd1_5-mnn': STABLE_DIFFUSION_1_5,
  'sd/sd1.5-qnn2.32-htp': STABLE_DIFFUSION_1_5,
  agents_v4: {
    parts: [
      { path: 'sentencepiece.bpe.model', url: hub(INTENTS, 'sentencepiece.bpe.model') },
      {
        classifier: 'model_quantized.onnx',
        url: `https://huggingface.co/${INTENTS}/resolve/refs%2Fpr%2F2/model.safetensors`,
      },
    ],
    licences: [{ name: 'CC BY 4.0, qanastek', url: `https://huggingface.co/${INTENTS}` }],
  },
  // The interpreter is part of the app.
  'python-v2': { parts: [] },
  // The user imports their own models.
  live2d: { parts: [] },
};

/** Prefix of archives with translation models, followed by a language pair such as "en-de". */
export const TRANSLATOR_ARCHIVE = 'translator/';

export const archiveSource = (name: string): ArchiveSource | undefined =>
  ARCHIVES[name] ??
  (name.startsWith(TRANSLATOR_ARCHIVE) ? translator(name.slice(TRANSLATOR_ARCHIVE.length)) : undefined);
