import { t } from '../../../i18n/translation.ts';
import type { AgentData } from '../AgentData.ts';
import { AGENT_TEMPLATES } from './AGENT_TEMPLATES.ts';

type Texts = Pick<AgentData, 'name' | 'description'>;

/** Translates the texts of the app's own agents, unless the user has changed them. */
export function agentTexts({ id, name, description }: Texts & { id: string }): Texts {
  const template = AGENT_TEMPLATES.find((known) => known.id === id);
  return {
    name: template?.name === name ? t(template.name) : name,
    description: template?.description === description ? t(template.description) : description,
  };
}
