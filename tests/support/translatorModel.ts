import { phone } from '../../phone/ports/phone.ts';
import { convertedModel } from './convertedModel.ts';
import { sentencePieces } from './sentencePieces.ts';

/** The files of a language pair with random weights, which knows only the letters a, b and c. */
export function translatorFiles(seed = 1): Record<string, Uint8Array> {
  return {
    'model.bin': convertedModel({ words: 9, positions: 60, isTranslator: true, seed }),
    'source.spm': sentencePieces(['<unk>', '<s>', '</s>', '▁', 'a', 'b', 'c', '.', '▁a', '▁ab']),
    'shared_vocabulary.json': Buffer.from(JSON.stringify(['</s>', '<unk>', 'b', '▁ab', '▁', 'c', '▁a', 'a', '.'])),
  };
}

/** The folder of the pair in the data of the translator. */
export async function installTranslator(pair: string): Promise<void> {
  const folder = `/documents/app-data/translator/${pair}`;
  await phone.files.makeFolder(folder);
  for (const [name, content] of Object.entries(translatorFiles())) {
    await phone.files.writeBytes(`${folder}/${name}`, content);
  }
}
