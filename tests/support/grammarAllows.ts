/*
 * Tells whether a grammar accepts a text by feeding its tokens one by one to the grammar state of
 * node-llama-cpp, without generating anything. The small model supplies the tokens and is loaded
 * once for all calls.
 */
import { getLlama, type Llama, LlamaGrammarEvaluationState, type LlamaModel, type Token } from 'node-llama-cpp';

interface Sampler {
  canBeNextTokenForGrammarEvaluationState(state: unknown, token: Token): boolean;
  acceptGrammarEvaluationStateToken(state: unknown, token: Token): void;
}

let opened: Promise<{ llama: Llama; model: LlamaModel }> | undefined;

async function openModel() {
  const llama = await getLlama({ gpu: false, build: 'never', skipDownload: true, logLevel: 'error' as never });
  return { llama, model: await llama.loadModel({ modelPath: 'tests/fixtures/tiny-chat.gguf' }) };
}

/** Whether the grammar allows this complete text. */
export async function grammarAllows(grammar: string, text: string): Promise<boolean> {
  // Keeps the promise rather than its result, so that overlapping calls share one loading.
  opened ??= openModel();
  const { llama, model } = await opened;
  const state = new LlamaGrammarEvaluationState({ model, grammar: await llama.createGrammar({ grammar }) });
  const { _state } = state as unknown as { _state: unknown };
  const { AddonSampler } = (llama as unknown as { _bindings: { AddonSampler: Sampler } })._bindings;
  // The end token tests completeness: a text that is only a valid beginning is refused here.
  const tokens = [...model.tokenize(text), model.tokens.eos as Token];
  return tokens.every((token) => {
    // Accepting a token moves the state on, so each check depends on the tokens before it.
    if (!AddonSampler.canBeNextTokenForGrammarEvaluationState(_state, token)) return false;
    AddonSampler.acceptGrammarEvaluationStateToken(_state, token);
    return true;
  });
}
