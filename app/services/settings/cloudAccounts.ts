/** An endpoint with the OpenAI protocol. */
export interface OpenAIAPISetting {
  title: string;
  /** The full address that chat requests are posted to. */
  apiEndpoint: string;
  apiKey: string;
  /** "" for the server's default model. */
  openAIModel: string;
  /** Text of a JSON object that is merged into every request. */
  extraJson?: string;
}

export interface ClaudeAPISetting {
  title: string;
  apiEndpoint: string;
  apiKey: string;
  claudeModel: string;
}

export interface CohereAPISetting {
  title: string;
  apiKey: string;
  cohereModel: string;
}
