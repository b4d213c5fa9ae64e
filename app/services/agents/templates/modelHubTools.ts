const $schema = 'http://json-schema.org/draft-07/schema#';
const text = (description: string) => ({ type: 'string', description });

/** Stands where the user's key for the hub belongs: no key itself. */
export const KEY_HINT = '[Your HuggingFace PAT goes here]';

/** Two tools as the model hub's MCP server describes them. */
export const MODEL_SEARCH = {
  name: 'model_search',
  description: 'Finds models hosted on Hugging Face, with their downloads, likes, tags and links.',
  inputSchema: {
    type: 'object',
    properties: {
      query: text('What to look for'),
      author: text('Who made the model'),
      task: text('What the model does, e.g. text-generation'),
      library: text('The framework that the model uses, e.g. transformers'),
      sort: {
        type: 'string',
        enum: ['trendingScore', 'downloads', 'likes', 'createdAt', 'lastModified'],
        description: 'Which models come first',
      },
      limit: { type: 'number', minimum: 1, maximum: 100, default: 20, description: 'The most results to return' },
    },
    additionalProperties: false,
    $schema,
  },
  annotations: { title: 'Model Search', destructiveHint: false, readOnlyHint: true, openWorldHint: true },
};

export const MODEL_DETAILS = {
  name: 'model_details',
  description: 'Gives the details of one model hosted on Hugging Face.',
  inputSchema: {
    type: 'object',
    properties: {
      model_id: {
        type: 'string',
        minLength: 1,
        description: 'Author and name of the model, with a slash between them',
      },
    },
    required: ['model_id'],
    additionalProperties: false,
    $schema,
  },
  annotations: { title: 'Model Details', destructiveHint: false, readOnlyHint: true, openWorldHint: false },
};
