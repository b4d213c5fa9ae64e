/*
 * Builds the settings for one or two recognition passes from a positional list. File names come
 * out relative to the returned folder, so the two must be used together. The first pass has fixed
 * files, and the names in the list describe the second.
 */
import type { Sherpa } from '../../ports/Sherpa.ts';
import type { AppPaths } from '../shared/AppPaths.ts';
import { modelFiles } from './modelFiles.ts';
import type { RecogniserSettings } from './SpeechRecogniser.ts';

/** Finds the recognition models in the voice chat's folder and returns the library's settings for them. */
export async function findRecogniser(
  appPaths: AppPaths,
  ...settings: Parameters<Sherpa['initStt']>
): Promise<RecogniserSettings> {
  const { folder, find: findFile } = await modelFiles(appPaths);
  const [isTwice, modelDir, encoder, decoder, tokens, joiner, provider, language, minSilenceSeconds, maxSeconds] =
    settings;
  // The result has the same keys as the argument, as the library's settings need them. All lookups
  // run at once, and the first failure rejects.
  const find = async <Name extends string>(files: Record<Name, string>) => {
    const real = Object.entries<string>(files).map(async ([name, file]) => [
      name,
      await findFile(`${modelDir}/${file}`),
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
  // The remaining file names are not looked up here, so they may be missing when one pass is
  // wanted.
  if (!isTwice) return { folder, firstPass, secondPass: undefined, minSilenceSeconds, maxSeconds };
  // An empty joiner selects the Whisper form; the language is used there and not for a transducer.
  const model = joiner
    ? { transducer: await find({ encoder, decoder, joiner }) }
    : { whisper: { ...(await find({ encoder, decoder })), language, task: 'transcribe' } };
  const secondPass = { ...model, ...(await find({ tokens })), numThreads: 4, provider };
  return { folder, firstPass, secondPass, minSilenceSeconds, maxSeconds };
}
