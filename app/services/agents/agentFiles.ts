import { phone } from '../../../phone/ports/phone.ts';
import { AGENTS_PATH } from '../../config/folders.ts';
import { isConfirmed, tellError } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { isPlainFileName } from '../utils/paths.ts';
import { truncate } from '../utils/text.ts';
import { isRecord } from '../utils/values.ts';
import type { AgentData } from './AgentData.ts';
import { forgetTokens, saveWithoutTokens } from './mcp/tokens.ts';
import { AGENT_TEMPLATES } from './templates/AGENT_TEMPLATES.ts';
import type { ITool } from './tools/ITool.ts';
import type { AgentTrigger, AgentTriggerData } from './triggers/AgentTrigger.ts';

const ENDING = '.json';
/** Letters of a file that can still be read in a failure. */
const LONGEST_QUOTE = 500;

/** An agent from a text of whatever origin. What it lacks gets its default. */
export function loadAgentData(text: string): AgentData {
  const data: unknown = JSON.parse(text);
  if (!isRecord(data) || typeof data.id !== 'string' || !data.id) {
    throw new Error(`Failed to load agent: missing 'id' field. Data: ${truncate(text, LONGEST_QUOTE)}`);
  }
  const { systemPrompt } = data;
  return {
    id: data.id,
    name: textOf(data.name) || 'Unnamed Agent',
    description: textOf(data.description),
    systemPrompt: typeof systemPrompt === 'string' || systemPrompt === null ? systemPrompt : undefined,
    version: Number(data.version) || 1,
    enabled: data.enabled === undefined || Boolean(data.enabled),
    triggers: recordsOf(data.triggers).map(readTrigger),
    toolsData: recordsOf(data.toolsData).map(readTool),
  };
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
const recordsOf = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : []);

function readTrigger({ type, data, exclusivity }: Record<string, unknown>): AgentTrigger {
  return {
    type: textOf(type),
    data: isRecord(data) ? readTriggerData(data) : undefined,
    exclusivity: (['OR', 'AND', 'NOT'] as const).find((one) => one === exclusivity) ?? false,
  };
}

/** All of it is text, but for one switch. */
function readTriggerData(data: Record<string, unknown>): AgentTriggerData {
  const isSound = ([key, value]: [string, unknown]) =>
    typeof value === (key === 'trigger_on_output' ? 'boolean' : 'string');
  return Object.fromEntries(Object.entries(data).filter(isSound));
}

function readTool({ toolId, name, description, icon, ai_decides_input, parameters }: Record<string, unknown>): ITool {
  return {
    toolId: textOf(toolId),
    name: textOf(name),
    description: textOf(description),
    icon: textOf(icon),
    ai_decides_input: Boolean(ai_decides_input),
    parameters: isRecord(parameters) ? parameters : {},
  };
}

/**
 * The user's agents, newest first, then the app's own. One of the user's takes the place of the app's by the same id
 * until that has a higher version.
 */
export async function loadAllAgentsData(): Promise<AgentData[]> {
  if (!(await phone.files.exists(AGENTS_PATH))) return [];
  const stored = await readStoredAgents();
  const isOutdated = ({ id }: AgentData) => {
    const newest = stored.find((agent) => agent.id === id) as AgentData;
    return AGENT_TEMPLATES.some((template) => template.id === id && template.version > newest.version);
  };
  const kept = stored.filter((agent) => !isOutdated(agent));
  const templates = AGENT_TEMPLATES.filter(({ id }) => !kept.some((agent) => agent.id === id));
  return [...kept, ...structuredClone(templates)];
}

async function readStoredAgents(): Promise<AgentData[]> {
  const files = (await phone.files.list(AGENTS_PATH))
    .filter(({ isFile, name }) => isFile && name.endsWith(ENDING))
    .sort((a, b) => b.modified - a.modified);
  const agents = await Promise.all(
    files.map(async ({ name, path }) => {
      try {
        return [loadAgentData(await phone.files.readText(path))];
      } catch (error) {
        offerDeletion(name, error).catch(tellError);
        return [];
      }
    }),
  );
  return agents.flat();
}

/** No list shows a damaged file, and each chat would tell of it anew. */
async function offerDeletion(fileName: string, error: unknown): Promise<void> {
  const message = `Failed to load agent from ${fileName}: ${messageOf(error)}`;
  const isUnwanted = await isConfirmed(
    'Error loading agent',
    message,
    { text: 'Delete', style: 'destructive' },
    'Keep',
  );
  if (isUnwanted) await deleteAgentData(fileName.slice(0, -ENDING.length));
}

export async function saveAgentData(agent: AgentData): Promise<void> {
  const path = agentPath(agent.id);
  await phone.files.makeFolder(AGENTS_PATH);
  await saveWithoutTokens(agent, (safe) => phone.files.writeText(path, JSON.stringify(safe, null, 2)));
}

export async function deleteAgentData(id: string): Promise<void> {
  await phone.files.delete(agentPath(id));
  await forgetTokens(id);
}

const agentPath = (id: string) => `${AGENTS_PATH}/${agentFileName(id)}`;

/** Fails for an id that can't name a file, as one in a file from elsewhere may. */
export function agentFileName(id: string): string {
  if (!isPlainFileName(id)) throw new Error(`"${id}" can't name an agent's file`);
  return id + ENDING;
}
