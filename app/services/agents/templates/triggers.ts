import type { Intent } from '../intents/INTENT.ts';
import { type AgentTrigger, AgentTriggerType, type Exclusivity } from '../triggers/AgentTrigger.ts';

export const intent = (...intents: Intent[]): AgentTrigger[] =>
  intents.map((one) => ({ type: AgentTriggerType.ON_INTENT, data: { intent: one }, exclusivity: 'OR' }));

export const phrase = (text: string, exclusivity: Exclusivity = 'OR'): AgentTrigger => ({
  type: AgentTriggerType.ON_PHRASE,
  data: { phrase: text },
  exclusivity,
});

export const regex = (pattern: string, exclusivity: Exclusivity = 'OR'): AgentTrigger => ({
  type: AgentTriggerType.ON_REGEX,
  data: { regex: pattern },
  exclusivity,
});

/** Checks the model's replies. */
export const replyRegex = (pattern: string): AgentTrigger => ({
  type: AgentTriggerType.ON_REGEX,
  data: { regex: pattern, trigger_on_output: true },
  exclusivity: 'OR',
});

export const date = (exclusivity: Exclusivity): AgentTrigger => ({
  type: AgentTriggerType.ON_DATETIME,
  data: {},
  exclusivity,
});
