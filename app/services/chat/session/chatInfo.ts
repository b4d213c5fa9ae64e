import type { InferenceSettings } from '../../../models/User.ts';
import { buildCloudSystemPrompt } from '../prompts/promptTexts.ts';
import type { SessionCore } from './SessionCore.ts';

/** Engine and system prompt, without the API key. */
export function describeChat(core: SessionCore, settings: InferenceSettings, systemPrompt: string): string {
  const { type, modelPath, apiModel, promptSettings: format } = settings;
  const cloudPrompt = () => `System prompt:\n${buildCloudSystemPrompt(systemPrompt, settings, core.params.character)}`;
  switch (type) {
    case 'local': {
      const prompt = core.fill(format.sys_prompt_start + systemPrompt + format.sys_prompt_end);
      const shown = format.disable_system_prompt ? ' [disabled]' : `\n${prompt}`;
      return `Local Model: ${modelPath}\n        \nSystem prompt:${shown}`;
    }
    case 'openai':
    case 'claude':
      return `API: ${modelPath}\nModel: ${apiModel || '[unset]'}\n\n${cloudPrompt()}`;
    case 'veyra-cloud':
      return `Veyra Cloud: ${apiModel}\n\n${cloudPrompt()}`;
    default:
      return '';
  }
}
