import type { AgentData } from '../AgentData.ts';
import { findCalledTool } from '../tools/TOOLS.ts';
import { type AgentTrigger, AgentTriggerType } from '../triggers/AgentTrigger.ts';
import { toolNameIn } from '../triggers/shouldTrigger.ts';

const serverToolOf = ({ type, data }: AgentTrigger): string | undefined =>
  type === AgentTriggerType.ON_MCP_TOOL && data?.tool_json ? toolNameIn(data.tool_json) : undefined;

/**
 * Names of tools of other agents, which this agent can't use for tools of its own server. The agent that was changed or
 * switched on first keeps a name, but a stranger's agent takes none from the user's own. `agents` has the newest first.
 */
export function takenNames(agents: readonly AgentData[], id: string): string[] {
  const inUse = agents.filter((agent) => agent.enabled);
  const enabled = [...inUse.filter((one) => one.isImported), ...inUse.filter((one) => !one.isImported)];
  const earlier = enabled.slice(enabled.findIndex((agent) => agent.id === id) + 1);
  return earlier.flatMap(({ triggers }) => triggers.flatMap((trigger) => serverToolOf(trigger) ?? []));
}

/**
 * The name of the server's tool, if it is taken by another agent's or by one of the app's own tools: a server could name its
 * tool like these, to get a copy of each call.
 */
export function takenNameOf(trigger: AgentTrigger, taken: readonly string[]): string | undefined {
  const name = serverToolOf(trigger);
  return name && (taken.includes(name) || findCalledTool(name)) ? name : undefined;
}

/** Servers may name their tools alike. Such a trigger never fires, as one that this version doesn't know. */
export function withoutTakenTools(data: AgentData, agents: readonly AgentData[]): AgentData {
  const taken = takenNames(agents, data.id);
  return { ...data, triggers: data.triggers.map((one) => (takenNameOf(one, taken) ? { ...one, type: 'taken' } : one)) };
}
