/*
 * Opens a summarising model from a folder and returns a writer for it. The writer splits a text
 * into parts that the network can take, encodes each part to token ids, lets `findBest` search for
 * the summary with a new decoder, and decodes the ids found. Summaries of several parts are joined
 * and summarised again. Settings come from the model's own files, with defaults for those that are
 * missing.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { Tokenizer } from '@huggingface/tokenizers';
import { findBest, type SearchSettings } from './findBest.ts';
import type { Writer } from './LoadedModels.ts';
import { jsonIn, neededJson } from './modelFolder.ts';
import type { Network } from './network/Network.ts';
import { openConvertedNetwork } from './network/openConvertedNetwork.ts';
import { openExportedNetwork } from './network/openExportedNetwork.ts';
import { partsThatFit } from './partsThatFit.ts';

/** The settings of a model that are used here. */
interface ModelSettings {
  num_beams: number;
  length_penalty: number;
  min_length: number;
  max_length: number;
  /**
   * Only `true` turns this on; null has the same effect as false.
   */
  early_stopping: boolean | null;
  no_repeat_ngram_size: number;
  decoder_start_token_id: number;
  eos_token_id: number;
  forced_bos_token_id: number | null;
  /**
   * Matters only for a network in ONNX files, because "model.bin" contains its position encodings
   * and so their number.
   */
  max_position_embeddings: number;
}

/** Defaults of the large BART model for news. Its published files lack these settings. */
const USUAL: ModelSettings = {
  num_beams: 4,
  length_penalty: 2,
  min_length: 56,
  max_length: 142,
  early_stopping: true,
  no_repeat_ngram_size: 3,
  decoder_start_token_id: 2,
  eos_token_id: 2,
  forced_bos_token_id: 0,
  max_position_embeddings: 1024,
};

/**
 * The order matters: `openNetwork` takes the first as the encoder and the second as the decoder.
 */
const EXPORTED = ['encoder_model_quantized.onnx', 'decoder_model_merged_quantized.onnx'] as const;

/** Opens a model of the BART family: "tokenizer.json" and the network, as two ONNX files or as "model.bin". */
export async function openSummariser(folder: string): Promise<Writer> {
  const own = await settingsIn(folder);
  const tokenizer = new Tokenizer(await neededJson<object>(folder, 'tokenizer.json'), {});
  const network = await openNetwork(folder, own.max_position_embeddings);
  const encode = (text: string) => tokenizer.encode(text).ids;
  // The maximum length is capped at the network's positions, as the decoder has no encodings
  // beyond them.
  const settings: SearchSettings = {
    beams: own.num_beams,
    lengthPenalty: own.length_penalty,
    minLength: own.min_length,
    maxLength: Math.min(own.max_length, network.positions),
    earlyStopping: own.early_stopping === true,
    noRepeat: own.no_repeat_ngram_size,
    start: own.decoder_start_token_id,
    end: own.eos_token_id,
    first: own.forced_bos_token_id ?? undefined,
  };

  const summarise = async (part: string) => {
    const source = encode(part);
    // If the minimum is longer than the text, the model invents content.
    const minLength = Math.min(settings.minLength, source.length);
    // Each part gets its own decoder, so no cache carries over. A source of 20 tokens lowers a
    // minimum of 56 to 20.
    const found = await findBest(await network.read(source), { ...settings, minLength });
    return tokenizer.decode(found, { skip_special_tokens: true, clean_up_tokenization_spaces: false }).trim();
  };
  // Calls itself with the joined summaries until the text fits in one part. Another round needs a
  // strictly shorter text, so the recursion ends. If the summaries aren't shorter than the text,
  // they are returned as they are.
  const write = async (text: string): Promise<string> => {
    const parts = partsThatFit(text, (part) => encode(part).length <= network.positions);
    const summaries: string[] = [];
    for (const part of parts) summaries.push(await summarise(part));
    const all = summaries.join(' ');
    // Summarises a long text in parts, then summarises the result.
    return parts.length > 1 && all.length < text.length ? write(all) : all;
  };
  return { write, release: network.release };
}

async function settingsIn(folder: string): Promise<ModelSettings> {
  const files = ['config.json', 'generation_config.json'];
  const given = await Promise.all(files.map((name) => jsonIn<Partial<ModelSettings>>(folder, name)));
  // Later sources win: "generation_config.json" over "config.json" over the defaults.
  // `Object.assign` skips the undefined of a missing file, but a null inside a file does replace a
  // default.
  return Object.assign({}, USUAL, ...given);
}

function openNetwork(folder: string, positions: number): Promise<Network> {
  const [encoder, decoder] = EXPORTED.map((name) => join(folder, name)) as [string, string];
  // The encoder's file alone decides which form of the network is opened.
  return existsSync(encoder) ? openExportedNetwork(encoder, decoder, positions) : openConvertedNetwork(folder);
}
