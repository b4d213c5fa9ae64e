/** The input of a job for a language model. The last five texts are the model's prompt format. */
export interface InferInput {
  modelPath: string;
  promptCachePath: string;
  logPath: string;
  msgs: { role: string; msg: string }[];
  /** The beginning of the reply, which the model continues. */
  replyStart: string;
  grammar: string;
  sysPromptStart: string;
  sysPromptEnd: string;
  antiPrompt: string;
  inputPrefix: string;
  inputSuffix: string;
}

/** Builds the prompt up to where the model continues. Without a user's message, the reply follows the system text. */
export function inferPrompt(input: InferInput): string {
  const { msgs, sysPromptStart, sysPromptEnd, antiPrompt, inputPrefix, inputSuffix, replyStart } = input;
  const turns = msgs.map(({ role, msg }) =>
    role === 'system' ? sysPromptStart + msg + sysPromptEnd : inputPrefix + msg,
  );
  const prompt = turns.join('') + inputSuffix;
  // The system text and the suffix may both end the turn.
  const once = antiPrompt ? prompt.replaceAll(antiPrompt + antiPrompt, () => antiPrompt) : prompt;
  return once + replyStart;
}
