interface Account {
  /** By which engines know their endpoint, also after its key has changed. Earlier versions gave none. */
  id?: string;
}

/** An endpoint with the OpenAI protocol. */
export interface OpenAIAPISetting extends Account {
  title: string;
  /** The full address that chat requests are posted to. */
  apiEndpoint: string;
  apiKey: string;
  /** "" for the server's default model. */
  openAIModel: string;
  /** Text of a JSON object that is merged into every request. */
  extraJson?: string;
}

export interface ClaudeAPISetting extends Account {
  title: string;
  apiEndpoint: string;
  apiKey: string;
  claudeModel: string;
}

export interface CohereAPISetting extends Account {
  title: string;
  apiKey: string;
  cohereModel: string;
}
