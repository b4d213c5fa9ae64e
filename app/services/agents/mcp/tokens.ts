import { inTurn } from '../../../../phone/ports/inTurn.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import { ownValue } from '../../utils/values.ts';
import type { AgentData } from '../AgentData.ts';
import type { ITool } from '../tools/ITool.ts';
import { textOf } from '../tools/textOf.ts';

/** Tokens of MCP servers are in the encrypted store. Agents' files have only markers for them. */
export const MCP_TOKENS = 'mcp-server-tokens';

const MARKER = /^\{\{token:([\w-]+)\}\}$/;

interface Kept {
  agentId: string;
  token: string;
}

type Tokens = Record<string, Kept>;

/** Calls `write` with a copy of the agent that has markers instead of tokens. Deletes tokens that are no longer used. */
export function saveWithoutTokens(agent: AgentData, write: (agent: AgentData) => Promise<void>): Promise<void> {
  return inTurn(MCP_TOKENS, async () => {
    const before = await readTokens();
    const tokens = { ...before };
    const safe = withTokens(agent, (token) => {
      if (!token || MARKER.test(token)) return token;
      const id = crypto.randomUUID();
      tokens[id] = { agentId: agent.id, token };
      return `{{token:${id}}}`;
    });
    const named = new Set(tokensOf(safe).map(idIn));
    // In this order, so that markers in the file always have their tokens.
    if (Object.keys(tokens).length > Object.keys(before).length) await writeTokens(tokens);
    await write(safe);
    await forget(tokens, (id) => tokens[id]?.agentId === agent.id && !named.has(id));
  });
}

export function forgetTokens(agentId: string): Promise<void> {
  return inTurn(MCP_TOKENS, async () => {
    const tokens = await readTokens();
    await forget(tokens, (id) => tokens[id]?.agentId === agentId);
  });
}

/** The parameter's token, or the token that its marker stands for. */
export async function readToken(text: string): Promise<string> {
  const id = idIn(text);
  if (id === undefined) return text;
  const kept = ownValue(await readTokens(), id);
  if (!kept)
    throw new Error("The key of this agent's MCP server is not on this computer. Please enter it in the agent");
  return kept.token;
}

/** Replaces markers by tokens, for editing or copying. Missing tokens are empty. */
export async function revealTokens(agent: AgentData): Promise<AgentData> {
  const tokens = await readTokens();
  return withTokens(agent, (text) => {
    const id = idIn(text);
    return id === undefined ? text : (ownValue(tokens, id)?.token ?? '');
  });
}

/** Removes tokens and markers, for sharing. */
export const blankTokens = (agent: AgentData): AgentData => withTokens(agent, () => '');

/** Imported files may have markers, which could be made to read this phone's tokens. */
export const dropMarkers = (agent: AgentData): AgentData =>
  withTokens(agent, (text) => (MARKER.test(text) ? '' : text));

const idIn = (text: string) => MARKER.exec(text)?.[1];
const hasToken = ({ toolId, parameters }: ITool) => toolId === 'mcp-tool-call' && 'bearer_token' in parameters;
const tokensOf = ({ toolsData }: AgentData) =>
  toolsData.filter(hasToken).map(({ parameters }) => textOf(parameters.bearer_token));

function withTokens(agent: AgentData, change: (text: string) => string): AgentData {
  const toolsData = agent.toolsData.map((tool) => {
    if (!hasToken(tool)) return tool;
    return { ...tool, parameters: { ...tool.parameters, bearer_token: change(textOf(tool.parameters.bearer_token)) } };
  });
  return { ...agent, toolsData };
}

async function readTokens(): Promise<Tokens> {
  return JSON.parse((await phone.store.get(MCP_TOKENS)) ?? '{}');
}

async function forget(tokens: Tokens, isGone: (id: string) => boolean): Promise<void> {
  const kept = Object.entries(tokens).filter(([id]) => !isGone(id));
  if (kept.length < Object.keys(tokens).length) await writeTokens(Object.fromEntries(kept));
}

const writeTokens = (tokens: Tokens) => phone.store.set(MCP_TOKENS, JSON.stringify(tokens));
