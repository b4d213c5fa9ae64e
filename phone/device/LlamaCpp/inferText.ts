/*
 * Borrows a model that other calls may share, opens a conversation of its own on it, and streams
 * one reply. The prompt goes through `planStart`, which reuses the tokens that a stored state
 * covers. Each piece of the reply passes the stop filter before it reaches the caller and the
 * returned text. A long prompt that the stored state covers badly is saved afterwards for later
 * calls. The conversation is closed before the model is released.
 */
import { Conversation } from './Conversation.ts';
import { Log } from './log.ts';
import { ModelTokenizer } from './ModelTokenizer.ts';
import { acquireModel, identifyModel } from './models.ts';
import { planStart } from './planStart.ts';
import type { InferOptions } from './protocol.ts';
import { StopFilter } from './StopFilter.ts';
import type { SamplerValues } from './sampling.ts';
import { fingerprint, readStoredState } from './stateFile.ts';

const STOPPED = 'The text was stopped.';
const BATCH = 512;
/** Background jobs use small batches, because they can only be interrupted between two of them. */
const JOB_BATCH = 64;
/** The engine reserves some tokens of the context. */
const SPARE = 16;
/** A shorter prompt is read faster than its state is saved. */
const WORTH_STORING = 256;

const SAMPLER: SamplerValues = {
  temperature: 0.2,
  dynamicTemperatureRange: 0,
  topP: 0.95,
  topK: 40,
  minP: 0.05,
  repetitionPenalty: 1,
  repetitionPenaltyRange: 0,
  dryMultiplier: 0,
  dryBase: 0,
  dryAllowedLength: 0,
  dryPenaltyRange: 0,
  xtcProbability: 0,
  xtcThreshold: 0,
  mirostatMode: 0,
  mirostatTau: 0,
  mirostatEta: 0,
};

/** Generates one text for a prompt, in parallel to the engine's other work. */
export async function inferText(
  options: InferOptions,
  signal: AbortSignal,
  onPiece: (text: string) => void,
): Promise<string> {
  const log = new Log([options.logFile]);
  // Leaves `stretch` undefined, so that a model which a chat has already loaded for a longer
  // context is shared instead of loading the file twice.
  const choice = { devices: options.devices, ...(await identifyModel(options.model)) };
  const { model, release } = await acquireModel(choice, signal, () => {}).catch((error) => {
    throw signal.aborted ? new Error(STOPPED) : error;
  });
  try {
    const mark = fingerprint(choice, ['infer']);
    const tokenizer = new ModelTokenizer(model);
    const contextSize = options.contextSize || sizeFor(options, tokenizer, model.trainContextSize);
    const context = {
      contextSize,
      threads: 0,
      batchSize: options.isJob ? JOB_BATCH : BATCH,
      flashAttention: false,
      kvCacheType: 'f16',
    };
    const conversation = await Conversation.open(model, context);
    try {
      // The `await` keeps the conversation open until the text is written. Without it, `finally`
      // would close it at once.
      return await write(conversation, tokenizer, { ...options, contextSize, mark }, signal, onPiece, log);
    } finally {
      await conversation.close();
    }
  } finally {
    release();
    await log.written();
  }
}

/** Space for the prompt and the longest reply, up to the model's own limit. */
function sizeFor({ prompt, tokenLimit }: InferOptions, tokenizer: ModelTokenizer, longest: number): number {
  return Math.min(tokenizer.tokens(prompt).length + tokenLimit + SPARE, longest);
}

async function write(
  conversation: Conversation,
  tokenizer: ModelTokenizer,
  options: InferOptions & { mark: string },
  signal: AbortSignal,
  onPiece: (text: string) => void,
  log: Log,
): Promise<string> {
  const { prompt, stopString, grammar, cacheFile, tokenLimit, mark } = options;
  const stored = await readStoredState(cacheFile, mark);
  const start = { prompt, systemPrompt: prompt, stopString: '', inputPrefix: '', inputSuffix: '' };
  // The whole prompt counts as the system prompt and the room is infinite, so no turns are
  // removed. A prompt that is too long fails below instead of being shortened.
  const { transcript, state, known } = planStart(tokenizer, start, Number.POSITIVE_INFINITY, stored ? [stored] : []);
  const room = conversation.room - transcript.length;
  if (room <= 0) throw new Error(`The text is too long for a context of ${options.contextSize} tokens.`);
  if (state) await conversation.load(state);
  conversation.transcript = transcript;

  const filter = new StopFilter(grammar ? '' : stopString);
  let text = '';
  const deliver = (piece: string) => {
    text += piece;
    if (piece) onPiece(piece);
  };
  // A token limit of 0 allows the whole remaining room. Otherwise the smaller number counts: a
  // limit of 300 with room for 120 gives 120.
  const reply = await conversation.write({
    sampler: SAMPLER,
    stopString,
    grammar,
    limit: tokenLimit > 0 ? Math.min(tokenLimit, room) : room,
    signal,
    onPiece: (piece) => deliver(filter.add(piece)),
    onProgress: () => {},
  });
  // Comes before the filter's rest and the saving, so that a stopped call neither delivers more
  // text nor stores a state.
  if (signal.aborted) throw new Error(STOPPED);
  deliver(filter.end());
  log.write(`read ${reply.read} tokens, wrote ${reply.written}`);
  if (options.isJob && reply.isCut) throw new Error(`The text found no end within ${reply.written} tokens.`);
  // Half is enough to keep the stored state: of 1,000 prompt tokens, 500 known ones keep it, while
  // 499 cause a new one to be saved. Without a stored state, nothing is known.
  const isCacheOfUse = (known[0] ?? 0) * 2 >= transcript.length;
  if (cacheFile && !isCacheOfUse && transcript.length >= WORTH_STORING) {
    await conversation.save(cacheFile, mark, options.workFolder, false).catch((error) => log.write(String(error)));
  }
  return text;
}
