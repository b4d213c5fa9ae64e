/** The input of a job for a language model. The last five texts are the model's prompt format. */
export interface InferInput {
  modelPath: string;
  promptCachePath: string;
  logPath: string;
  msgs: { role: string; msg: string }[];
  /** The text that the reply is made to begin with. */
  replyStart: string;
  grammar: string;
  sysPromptStart: string;
  sysPromptEnd: string;
  antiPrompt: string;
  inputPrefix: string;
  inputSuffix: string;
}

/** All turns in the model's format, up to where the reply goes on. Without a user's turn the reply follows the system text. */
export function inferPrompt(input: InferInput): string {
  const { msgs, sysPromptStart, sysPromptEnd, antiPrompt, inputPrefix, inputSuffix, replyStart } = input;
  const turns = msgs.map(({ role, msg }) =>
    role === 'system' ? sysPromptStart + msg + sysPromptEnd : inputPrefix + msg,
  );
  const prompt = turns.join('') + inputSuffix;
  // The system text's end and the suffix may both close the turn between them.
  const once = antiPrompt ? prompt.replaceAll(antiPrompt + antiPrompt, () => antiPrompt) : prompt;
  return once + replyStart;
}
