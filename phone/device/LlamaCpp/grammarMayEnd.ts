import type { LlamaGrammarEvaluationState, LlamaModel, Token } from 'node-llama-cpp';

/** Internal parts of the compute library, whose version is pinned. */
interface Inside {
  _bindings: { AddonSampler: { canBeNextTokenForGrammarEvaluationState(state: unknown, token: Token): boolean } };
}

/** Whether the text may end here according to the grammar. */
export function grammarMayEnd(model: LlamaModel, grammar: LlamaGrammarEvaluationState): boolean {
  const end = model.tokens.eos ?? model.tokens.eot;
  const { AddonSampler } = (model.llama as unknown as Inside)._bindings;
  const { _state } = grammar as unknown as { _state: unknown };
  return end === null || AddonSampler.canBeNextTokenForGrammarEvaluationState(_state, end);
}
