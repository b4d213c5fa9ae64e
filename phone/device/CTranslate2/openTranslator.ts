/*
 * Turns a text into its translation with a converted network, a SentencePiece model and word
 * lists, all read once from one folder. After that, write cuts its text into parts whose tokens
 * fit the network's positions, translates them one after another and joins the results with
 * spaces. Pieces become ids through a map of the source list, and the ids that the search finds
 * become pieces again through their places in the target list.
 */
import { join } from 'node:path';
import { SentencePieceProcessor } from '@agnai/sentencepiece-js';
import { findBest } from './findBest.ts';
import type { Writer } from './LoadedModels.ts';
import { jsonIn, textIn } from './modelFolder.ts';
import { openConvertedNetwork } from './network/openConvertedNetwork.ts';
import { partsThatFit } from './partsThatFit.ts';

/** These models were trained with texts up to this length, even if their position table is longer. */
const LONGEST = 512;
const SPACE = '▁';

/** Opens a model of the OPUS-MT family: "model.bin", the vocabulary and "source.spm". */
export async function openTranslator(folder: string): Promise<Writer> {
  const config = await jsonIn<{ eos_token?: string; unk_token?: string }>(folder, 'config.json');
  const { eos_token: end = '</s>', unk_token: unknown = '<unk>' } = config ?? {};
  const target = await vocabulary(folder, 'target');
  // A token's place in the list is its id. If a token is listed twice, the later place wins.
  const ids = new Map((await vocabulary(folder, 'source')).map((token, id) => [token, id]));
  const unknownId = ids.get(unknown) ?? 0;
  const pieces = new SentencePieceProcessor();
  await pieces.load(join(folder, 'source.spm'));
  const network = await openConvertedNetwork(folder);
  const positions = Math.min(network.positions, LONGEST);
  // Without the end token, the model doesn't know where to stop.
  const encode = (text: string) => [...pieces.encodePieces(text), end].map((piece) => ids.get(piece) ?? unknownId);

  const translate = async (part: string) => {
    const source = encode(part);
    // A source of 10 ids may give at most 3 * 10 + 20 = 50, or fewer if the positions end sooner.
    const found = await findBest(await network.read(source), {
      beams: 4,
      lengthPenalty: 1,
      minLength: 0,
      maxLength: Math.min(positions, 3 * source.length + 20),
      earlyStopping: false,
      noRepeat: 0,
      start: target.indexOf(end),
      end: target.indexOf(end),
      never: [target.indexOf(unknown)],
    });
    const words = found.map((id) => target[id]).join('');
    // "▁Good" and "▁day" join to "▁Good▁day" and come out as "Good day".
    return words.replaceAll(SPACE, ' ').trim();
  };
  return {
    release: network.release,
    async write(text) {
      const translations: string[] = [];
      for (const part of partsThatFit(text, (one) => encode(one).length <= positions)) {
        translations.push(await translate(part));
      }
      return translations.join(' ');
    },
  };
}

async function vocabulary(folder: string, side: 'source' | 'target'): Promise<string[]> {
  for (const name of ['shared_vocabulary', `${side}_vocabulary`]) {
    const list = await jsonIn<string[]>(folder, `${name}.json`);
    if (list) return list;
    const lines = await textIn(folder, `${name}.txt`);
    // Just the last line break goes, so an empty line elsewhere keeps its place and the ids after
    // it stay right.
    if (lines) return lines.replace(/\n$/, '').split('\n');
  }
  throw new Error('shared_vocabulary.json does not exist');
}
