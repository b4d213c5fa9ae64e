import type { FileEntry } from '../../../phone/ports/files.ts';
import { isPlainFileName } from '../../../phone/ports/paths.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { AGENTS_PATH } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import { isConfirmed, tellError } from '../utils/alerts.ts';
import { truncate } from '../utils/text.ts';
import { isRecord } from '../utils/values.ts';
import type { AgentData } from './AgentData.ts';
import { forgetTokens, saveWithoutTokens } from './mcp/tokens.ts';
import { AGENT_TEMPLATES } from './templates/AGENT_TEMPLATES.ts';
import { wereShipped } from './templates/shippedTriggers.ts';
import type { ITool } from './tools/ITool.ts';
import { type AgentTrigger, type AgentTriggerData, AgentTriggerType } from './triggers/AgentTrigger.ts';

/** The key of the unsaved changes of an agent, which may contain API keys. */
export const unsavedAgentKey = (id: string) => `unsaved_agent_${id}`;
/** In earlier versions all agents shared this one. */
export const SHARED_UNSAVED_AGENT = 'unsaved_agent';

/** Open chats read the agents again when it has grown: one that was switched off or deleted must not act any more. */
export const agentChanges = { count: 0 };

const ENDING = '.json';
/** In characters. */
const MAX_QUOTE_LENGTH = 500;

/** Parses an agent from any source. Missing fields get defaults. */
export function loadAgentData(text: string): AgentData {
  const data: unknown = JSON.parse(text);
  if (!isRecord(data) || typeof data.id !== 'string' || !data.id) {
    const quote = truncate(text, MAX_QUOTE_LENGTH);
    throw new Error(t("Failed to load agent: missing 'id' field. Data: {{quote}}", { quote }));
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
    ...(data.isImported === true && { isImported: true }),
  };
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
const recordsOf = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : []);

function readTrigger({ type, data, exclusivity }: Record<string, unknown>): AgentTrigger {
  return {
    type: textOf(type),
    data: isRecord(data) ? readTriggerData(data, textOf(type)) : undefined,
    exclusivity: (['OR', 'AND', 'NOT'] as const).find((one) => one === exclusivity) ?? false,
  };
}

/** Drops values of the wrong type. Data of unknown triggers, which a newer version may have written, isn't changed. */
function readTriggerData(data: Record<string, unknown>, type: string): AgentTriggerData {
  if (!(Object.values(AgentTriggerType) as string[]).includes(type)) return data;
  const hasRightType = ([key, value]: [string, unknown]) =>
    typeof value === (key === 'trigger_on_output' ? 'boolean' : 'string');
  return Object.fromEntries(Object.entries(data).filter(hasRightType));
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
 * The user's agents, newest first, then the app's own. A user's agent replaces the app's agent with the same id, unless that
 * has a higher version. `tells`: the user hears of damaged files.
 */
export async function loadAllAgentsData(tells = true): Promise<AgentData[]> {
  if (!(await phone.files.exists(AGENTS_PATH))) return [];
  const stored = await readStoredAgents(tells);
  const isOutdated = ({ id }: AgentData) => {
    const newest = stored.find((agent) => agent.id === id) as AgentData;
    return AGENT_TEMPLATES.some((template) => template.id === id && template.version > newest.version);
  };
  const kept = stored.filter((agent) => !isOutdated(agent)).map(withNewestTriggers);
  const templates = AGENT_TEMPLATES.filter(({ id }) => !kept.some((agent) => agent.id === id));
  return [...kept, ...templates.map((template) => loadAgentData(JSON.stringify(template)))];
}

/** Switching one of the app's agents off and on stores it whole, with triggers that the user hasn't chosen. */
function withNewestTriggers(agent: AgentData): AgentData {
  const template = wereShipped(agent.triggers) && AGENT_TEMPLATES.find(({ id }) => id === agent.id);
  return template ? { ...agent, triggers: template.triggers } : agent;
}

async function listAgentFiles(): Promise<FileEntry[]> {
  if (!(await phone.files.exists(AGENTS_PATH))) return [];
  return (await phone.files.list(AGENTS_PATH)).filter(({ isFile, name }) => isFile && name.endsWith(ENDING));
}

/** Of all agents that may have unsaved changes. */
export async function findAgentIds(): Promise<string[]> {
  const stored = (await listAgentFiles()).map(({ name }) => name.slice(0, -ENDING.length));
  return [...new Set([...stored, ...AGENT_TEMPLATES.map(({ id }) => id)])];
}

/** Gives the unsaved changes of an earlier version to the agent that they belong to. */
export async function moveUnsavedAgent(): Promise<void> {
  const text = await phone.store.get(SHARED_UNSAVED_AGENT);
  if (text === null) return;
  const owner = (await findAgentIds()).find((id) => text.startsWith(`{"original":{"id":${JSON.stringify(id)},`));
  if (owner !== undefined && (await phone.store.get(unsavedAgentKey(owner))) === null) {
    await phone.store.set(unsavedAgentKey(owner), text);
  }
  await phone.store.remove(SHARED_UNSAVED_AGENT);
}

async function readStoredAgents(tells: boolean): Promise<AgentData[]> {
  const files = (await listAgentFiles()).sort((a, b) => b.modified - a.modified);
  const agents = await Promise.all(
    files.map(async ({ name, path }) => {
      try {
        return [loadAgentData(await phone.files.readText(path))];
      } catch (error) {
        if (tells) offerDeletion(name, error).catch(tellError);
        return [];
      }
    }),
  );
  return agents.flat();
}

/** Otherwise each chat would report the damaged file, which no list shows. */
async function offerDeletion(fileName: string, error: unknown): Promise<void> {
  const message = 'Failed to load agent from {{file}}: {{error}}';
  const isConfirmedToDelete = await isConfirmed(
    'Error loading agent',
    message,
    { text: 'Delete', style: 'destructive' },
    { file: fileName, error },
    'Keep',
  );
  if (isConfirmedToDelete) await deleteAgentData(fileName.slice(0, -ENDING.length));
}

export async function saveAgentData(agent: AgentData): Promise<void> {
  const path = agentPath(agent.id);
  await phone.files.makeFolder(AGENTS_PATH);
  await saveWithoutTokens(agent, (safe) => phone.files.writeText(path, JSON.stringify(safe, null, 2)));
  agentChanges.count++;
}

export async function deleteAgentData(id: string): Promise<void> {
  await phone.files.delete(agentPath(id));
  agentChanges.count++;
  await forgetTokens(id);
  await phone.store.remove(unsavedAgentKey(id));
}

/** An agent of the app is there again as it was shipped, but switched off. Returns undefined for others, which are gone. */
export async function deleteOrReset(id: string): Promise<AgentData | undefined> {
  const template = AGENT_TEMPLATES.find((one) => one.id === id);
  if (!template) {
    await deleteAgentData(id);
    return undefined;
  }
  const reset = { ...loadAgentData(JSON.stringify(template)), enabled: false };
  await saveAgentData(reset);
  await phone.store.remove(unsavedAgentKey(id));
  return reset;
}

const agentPath = (id: string) => `${AGENTS_PATH}/${agentFileName(id)}`;

/** Fails for an id that isn't a valid file name. */
export function agentFileName(id: string): string {
  if (!isPlainFileName(id)) throw new Error(t('"{{id}}" can\'t name an agent\'s file', { id }));
  return id + ENDING;
}
