/** A chat model of Veyra Cloud, as its server describes it. */
export interface CloudModel {
  /** Provider and model, joined with "/". */
  id: string;
  name: string;
  description: string;
  /** Per token. */
  pricing: { prompt: number; completion: number };
  /** Number of requests, for sorting by popularity. */
  messageCount: number;
  /** Added by the app: the model's picture. */
  imageUrl?: string;
  /** Added by the app: whether the whole description is shown. */
  expanded?: boolean;
}

/** Models whose price per token isn't below this aren't offered. */
export const HIGHEST_COMPLETION_PRICE = 0.00002;

export const RECOMMENDED_MODEL_ID = 'veyra/veyra-cloud';

const pictured = (picture: string, ids: string[]) =>
  Object.fromEntries(ids.map((id) => [id, { imageUrl: `engines/${picture}.webp` }]));

/** Pictures of well-known models. They are part of the app, so that showing the list sends no requests to other hosts. */
export const MODEL_ADDITIONAL_INFO: Record<string, { imageUrl: string }> = {
  ...pictured('openai', [
    'openai/gpt-3.5-turbo',
    'openai/gpt-4',
    'openai/gpt-4-turbo',
    'openai/gpt-4o',
    'openai/gpt-4o-mini',
    'openai/gpt-4.1',
    'openai/gpt-4.1-mini',
    'openai/gpt-4.1-nano',
    'openai/gpt-oss-120b',
    'openai/gpt-oss-20b',
  ]),
  ...pictured('claude', [
    'anthropic/claude-3-haiku',
    'anthropic/claude-3.5-haiku',
    'anthropic/claude-3.5-sonnet',
    'anthropic/claude-3.7-sonnet',
    'anthropic/claude-sonnet-4',
  ]),
  ...pictured('cohere', ['cohere/command-r', 'cohere/command-r-plus', 'cohere/command-a']),
  ...pictured('llama', [
    'meta-llama/llama-3-8b-instruct',
    'meta-llama/llama-3-70b-instruct',
    'meta-llama/llama-3.1-8b-instruct',
    'meta-llama/llama-3.1-70b-instruct',
    'meta-llama/llama-3.3-70b-instruct',
  ]),
  ...pictured('mistral', [
    'mistralai/mistral-7b-instruct',
    'mistralai/mistral-nemo',
    'mistralai/mistral-small',
    'mistralai/mixtral-8x7b-instruct',
    'mistralai/mistral-large',
  ]),
  ...pictured('gemma', [
    'google/gemma-2-9b-it',
    'google/gemma-2-27b-it',
    'google/gemma-3-4b-it',
    'google/gemma-3-12b-it',
    'google/gemma-3-27b-it',
  ]),
  ...pictured('local', ['deepseek/deepseek-chat', 'deepseek/deepseek-r1']),
};
