import { APP_DATA_URL_BASE } from '../config/services.ts';

/** A speech recognition model. Its id is also the name of its folder in the voice chat's data. */
export interface STTModel {
  id: string;
  name: string;
  description: string;
  encoderFilename: string;
  decoderFilename: string;
  tokensFilename: string;
  /** Download size in bytes. */
  size: number;
  /** "" for the model that is part of the voice chat mini-app. */
  downloadUrl: string;
  joinersFilename?: string;
}

const archive = (id: string) => `${APP_DATA_URL_BASE}/whisper/${id}.zip`;

export const STT_MODELS: readonly STTModel[] = [
  {
    id: 'sherpa-onnx-whisper-tiny.en',
    name: 'Whisper Tiny (English)',
    description: 'OpenAI Whisper family models, fine-tuned on English data, for low-latency speech recognition.',
    encoderFilename: 'tiny.en-encoder.int8.onnx',
    decoderFilename: 'tiny.en-decoder.int8.onnx',
    tokensFilename: 'tiny.en-tokens.txt',
    size: 59728485,
    downloadUrl: '',
  },
  {
    id: 'whisper-tiny',
    name: 'Whisper Tiny',
    description:
      'OpenAI Whisper family models, fine-tuned on multi-lingual speech data, for low-latency speech recognition.',
    encoderFilename: 'tiny-encoder.int8.onnx',
    decoderFilename: 'tiny-decoder.int8.onnx',
    tokensFilename: 'tiny-tokens.txt',
    size: 58273971,
    downloadUrl: archive('whisper-tiny'),
  },
  {
    id: 'whisper-base.en',
    name: 'Whisper Base (English)',
    description: 'OpenAI Whisper family models, fine-tuned on English data, for low-latency speech recognition.',
    encoderFilename: 'base.en-encoder.int8.onnx',
    decoderFilename: 'base.en-decoder.int8.onnx',
    tokensFilename: 'base.en-tokens.txt',
    size: 90427729,
    downloadUrl: archive('whisper-base.en'),
  },
  {
    id: 'whisper-base',
    name: 'Whisper Base',
    description:
      'OpenAI Whisper family models, fine-tuned on multi-lingual speech data, for low-latency speech recognition.',
    encoderFilename: 'base-encoder.int8.onnx',
    decoderFilename: 'base-decoder.int8.onnx',
    tokensFilename: 'base-tokens.txt',
    size: 89938548,
    downloadUrl: archive('whisper-base'),
  },
  {
    id: 'whisper-small.en',
    name: 'Whisper Small (English)',
    description: 'OpenAI Whisper family models, fine-tuned on English data, for low-latency speech recognition.',
    encoderFilename: 'small.en-encoder.int8.onnx',
    decoderFilename: 'small.en-decoder.int8.onnx',
    tokensFilename: 'small.en-tokens.txt',
    size: 217009027,
    downloadUrl: archive('whisper-small.en'),
  },
  {
    id: 'whisper-small',
    name: 'Whisper Small',
    description:
      'OpenAI Whisper family models, fine-tuned on multi-lingual speech data, for low-latency speech recognition.',
    encoderFilename: 'small-encoder.int8.onnx',
    decoderFilename: 'small-decoder.int8.onnx',
    tokensFilename: 'small-tokens.txt',
    size: 221824135,
    downloadUrl: archive('whisper-small'),
  },
  {
    id: 'whisper-distil-small.en',
    name: 'Whisper Small Distilled (English)',
    description:
      'Distilled OpenAI Whisper family models, fine-tuned on English data, for low-latency speech recognition.',
    encoderFilename: 'distil-small.en-encoder.int8.onnx',
    decoderFilename: 'distil-small.en-decoder.int8.onnx',
    tokensFilename: 'distil-small.en-tokens.txt',
    size: 172827210,
    downloadUrl: archive('whisper-distil-small.en'),
  },
  {
    id: 'whisper-medium.en',
    name: 'Whisper Medium (English)',
    description: 'OpenAI Whisper family models, fine-tuned on English data.',
    encoderFilename: 'medium.en-encoder.int8.onnx',
    decoderFilename: 'medium.en-decoder.int8.onnx',
    tokensFilename: 'medium.en-tokens.txt',
    size: 548322589,
    downloadUrl: archive('whisper-medium.en'),
  },
  {
    id: 'whisper-medium',
    name: 'Whisper Medium',
    description: 'OpenAI Whisper family models, fine-tuned on multi-lingual speech data.',
    encoderFilename: 'medium-encoder.int8.onnx',
    decoderFilename: 'medium-decoder.int8.onnx',
    tokensFilename: 'medium-tokens.txt',
    size: 571930477,
    downloadUrl: archive('whisper-medium'),
  },
  {
    id: 'whisper-distil-medium.en',
    name: 'Whisper Medium Distilled',
    description: 'Distilled OpenAI Whisper family models, fine-tuned on multi-lingual speech data.',
    encoderFilename: 'distil-medium.en-encoder.int8.onnx',
    decoderFilename: 'distil-medium.en-decoder.int8.onnx',
    tokensFilename: 'distil-medium.en-tokens.txt',
    size: 321206062,
    downloadUrl: archive('whisper-distil-medium.en'),
  },
  {
    id: 'whisper-large-v1',
    name: 'Whisper Large v1',
    description:
      'OpenAI Whisper family models, fine-tuned on multi-lingual speech data, for quality speech recognition.',
    encoderFilename: 'large-v1-encoder.int8.onnx',
    decoderFilename: 'large-v1-decoder.int8.onnx',
    tokensFilename: 'large-v1-tokens.txt',
    size: 1050215504,
    downloadUrl: archive('whisper-large-v1'),
  },
  {
    id: 'whisper-large-v2',
    name: 'Whisper Large v2',
    description:
      'OpenAI Whisper family models, fine-tuned on multi-lingual speech data, for quality speech recognition.',
    encoderFilename: 'large-v2-encoder.int8.onnx',
    decoderFilename: 'large-v2-decoder.int8.onnx',
    tokensFilename: 'large-v2-tokens.txt',
    size: 1118222858,
    downloadUrl: archive('whisper-large-v2'),
  },
  {
    id: 'whisper-distil-large-v2',
    name: 'Whisper Large v2 Distilled',
    description:
      'Distilled OpenAI Whisper family models, fine-tuned on multi-lingual speech data, for quality speech recognition.',
    encoderFilename: 'distil-large-v2-encoder.int8.onnx',
    decoderFilename: 'distil-large-v2-decoder.int8.onnx',
    tokensFilename: 'distil-large-v2-tokens.txt',
    size: 588670768,
    downloadUrl: archive('whisper-distil-large-v2'),
  },
  {
    id: 'whisper-large-v3',
    name: 'Whisper Large v3',
    description:
      'OpenAI Whisper family models, fine-tuned on multi-lingual speech data, for quality speech recognition.',
    encoderFilename: 'large-v3-encoder.int8.onnx',
    decoderFilename: 'large-v3-decoder.int8.onnx',
    tokensFilename: 'large-v3-tokens.txt',
    size: 1056672682,
    downloadUrl: archive('whisper-large-v3'),
  },
  {
    id: 'whisper-turbo',
    name: 'Whisper Turbo',
    description:
      'Whisper Turbo is an optimized version of Whisper Large v3, designed to run on edge devices with low-latency.',
    encoderFilename: 'encoder.int8.onnx',
    decoderFilename: 'decoder.int8.onnx',
    tokensFilename: 'tokens.txt',
    size: 611655186,
    downloadUrl: archive('whisper-turbo'),
  },
];
