/*
 * Turns the flat list of recognition settings into a configuration for each pass, with file names
 * replaced by real paths. The first pass uses fixed files, while the encoder, decoder, joiner and
 * tokens from the settings belong to the second.
 */
import type { Sherpa } from '../../ports/Sherpa.ts';
import type { Places } from '../shared/places.ts';
import type { EarsSettings } from './Ears.ts';

/** The recognisers in the voice chat's folder, as the library wants them named. */
export async function findEars(places: Places, ...settings: Parameters<Sherpa['initStt']>): Promise<EarsSettings> {
  const [isTwice, folder, encoder, decoder, tokens, joiner, provider, language, minSilenceSeconds, maxSeconds] =
    settings;
  // Keeps the keys and looks up the files in parallel. One missing file rejects the whole lookup.
  const find = async <Name extends string>(files: Record<Name, string>) => {
    const real = Object.entries<string>(files).map(async ([name, file]) => [
      name,
      await places.realFile(`${folder}/${file}`),
    ]);
    return Object.fromEntries(await Promise.all(real)) as Record<Name, string>;
  };
  const firstPass = {
    transducer: await find({
      encoder: 'kroko-en/en_encoder.onnx',
      decoder: 'kroko-en/en_decoder.onnx',
      joiner: 'kroko-en/en_joiner.onnx',
    }),
    ...(await find({ tokens: 'kroko-en/en_tokens.txt' })),
    provider,
  };
  if (!isTwice) return { firstPass, secondPass: undefined, minSilenceSeconds, maxSeconds };
  // A joiner marks a transducer. Without one, the model is treated as Whisper, which also takes
  // the language.
  const model = joiner
    ? { transducer: await find({ encoder, decoder, joiner }) }
    : { whisper: { ...(await find({ encoder, decoder })), language, task: 'transcribe' } };
  const secondPass = { ...model, ...(await find({ tokens })), numThreads: 4, provider };
  return { firstPass, secondPass, minSilenceSeconds, maxSeconds };
}
