/*
 * Holds the English texts that explain the sampler and engine settings, as data without logic. The
 * table of number fields is keyed by field name, so the compiler demands an entry for each name in
 * that type and refuses unknown ones. An entry is a tuple whose first string is the label and
 * whose remaining strings are help paragraphs: topP has two of these, topK has one, and the order
 * is the reading order. The preset texts are keyed by preset id instead, and any string is allowed
 * there, so a lookup can come back undefined and its reader has to check.
 */
import type { NumberFieldName } from '../../services/advanced/numberFields.ts';

/** Label and help paragraphs of each setting. */
export const NUMBER_TEXTS: Record<NumberFieldName, [label: string, ...help: string[]]> = {
  temp: [
    'Temperature',
    'The "temperature" setting controls how "creative" Veyra is. Higher temperatures mean Veyra chooses from a wider range of words to output in her responses. The wider the range, the more of a chance of something unexpected or creative coming up.',
  ],
  dynamicTempRange: [
    'Dynamic Temperature Range',
    '"Dynamic Temperature Range" controls how much Veyra\'s temperature varies throughout a conversation. Higher values increases the creative variance of Veyra\'s responses.',
  ],
  topP: [
    'Top P',
    'The "top-p" setting controls the total probability of words Veyra will consider when generating a response. When Veyra responds, she has a list of next words to say, each with a specific probability. For example, a "top-p" setting of 0.5 (50%) means Veyra will only consider the top X words with a probability that adds up to less than 50%.',
    "Setting this to a lower value will make Veyra more coherent, but more predictable. Combine this setting with different temperatures to control Veyra's creativity and coherence.",
  ],
  topK: [
    'Top K',
    'The "top-k" setting controls the top number of tokens Veyra will consider when generating a response.',
  ],
  minP: [
    'Min P',
    'The "min-p" setting controls the minimum probability of words Veyra will consider when generating a response. When Veyra responds, she has a list of next words to say, each with a specific probability. For example, a "min-p" setting of 0.1 (10%) means Veyra will only words with a probability of 10% or higher.',
  ],
  contextSize: [
    'Context Length',
    'Context length controls how much "conversation history" Veyra remembers during each conversation. Context length is measured in "tokens". For reference, 75 words is roughly 100 tokens.',
  ],
  maxResponseLength: [
    'Max Response Length',
    'Maximum number of tokens to generate per response. Set as 0 to disable. Note, this cuts off the response at the specified length; LLMs cannot "plan ahead" to ensure the response is coherent within this length.',
  ],
  xtcProbability: [
    'XTC Probability',
    'Probability of using the XTC sampler for the next token. (Set to 0 to disable.)',
  ],
  xtcThreshold: ['XTC Threshold', 'Threshold for using the XTC sampler for the next token.'],
  repetitionPenalty: [
    'Repetition Penalty',
    'Exponential penalty to repeating words. Higher values will cause less repeating words but Veyra will use increasing "flowery" language to compensate.',
  ],
  dryMultiplier: [
    'Dry Multiplier',
    'Exponential penalty to repeating phrases. Higher values cause less repetition. Set as 0 to disable. Recommended at 0.8.',
  ],
  dryBase: ['Dry Base', 'Base DRY repetition multiplier. Best to leave as default unless you know what you are doing.'],
  dryAllowedLength: [
    'Dry Allowed Length',
    'Any phrases shorter than this length (number of tokens / about three quarters of a word) will not be penalised for repetition.',
  ],
  repetitionPenaltyRange: ['Repetition Penalty Range', 'Number of tokens to apply the repetition penalty.'],
  dryPenaltyRange: ['DRY Penalty Range', 'Number of tokens to apply the DRY sampler.'],
  nThreads: [
    'N Threads',
    'Number of CPU threads to run inference on. Set to 0 to use default: which is half the number of CPU cores.',
    'Modern high-end smartphones usually have two types of CPU cores, one high performance, one low performance (but high efficiency). The default is chosen to be "half the available cores in the hardware" so that the OS can schedule the inference on the high performance cores, for faster Veyra response times.',
  ],
  nBatch: ['N Batch', 'Number of tokens to process in a batch. 0 lets Veyra choose.'],
  layers: [
    'Number of Layers to Offload',
    'Number of layers of the LLM to offload for hardware acceleration. Setting to 0 means no layers are offloaded, so any dedicated hardware will not be used even if available. Set to an absurdly high (such as 999) value to offload as many as possible.',
  ],
  imageSize: [
    'Downsize Sent Image',
    'Downsize sent images to this size (in pixels, longest edge) before performing image recognition. Smaller sizes use less memory and compute, but result in worse recognition quality.',
    'Set to 0 to send images as large as they are.',
  ],
};

/**
 * A fixed sentence without a placeholder: it says "this value" and names no setting. It makes
 * sense only right beside the field it is meant for, and whoever shows it has to choose that
 * place.
 */
export const MEMORY_WARNING =
  'Warning: setting this value higher uses up exponentially more memory. If your phone memory runs out, Veyra will crash. Use this setting at your own discretion.';
/**
 * This one is about the change itself and not about a high or low number. By its wording, going
 * from 4096 to 2048 costs the caches just as going from 2048 to 4096 does, so a condition on the
 * size of the value would not fit it.
 */
export const CACHE_WARNING =
  'Warning: changing this value will clear all caches. This means it will take a long time to load characters and conversations the next time you open them as the caches are re-computed.';
/**
 * The limit is part of the sentence, so code that decides when to show it has to use the same
 * number: 31 is below it, 32 is not. Zero is a special case, because the help text of nBatch gives
 * it the meaning that Veyra chooses, so it is not a batch size that happens to be small.
 */
export const BATCH_WARNING =
  'Setting an N Batch value lower than 32 disables the OpenBLAS optimisation. Depending on your specific device CPU, this may degrade character loading times.';
/**
 * The quoted words refer to a field in the settings of an endpoint. If that field gets another
 * label, this sentence has to follow, and so do its translations, or users will look for a name
 * that is not there.
 */
export const SERVER_HINT = 'Servers use their own settings. You can send others as "Extra JSON" of the endpoint.';

/** For each built-in preset. */
export const PRESET_TEXTS: Record<string, string> = {
  precise:
    "Low temperature and low top-p makes Veyra's responses very precise. The responses may be dry and predictable, but they will be very accurate. Good for asking Veyra general knowledge information, or coding tasks.",
  default: 'A good balance between creativity and coherence. Great for conversations.',
  creative:
    'High temperature and moderately high top-p makes Veyra choose from a wider range of words to output. The moderate top-p keeps Veyra coherent. Great for role-playing or short story writing.',
};
