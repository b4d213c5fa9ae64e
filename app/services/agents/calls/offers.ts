import { tell } from '../../utils/alerts.ts';
import type { Agent } from '../Agent.ts';
import { convertITool2IMCPTool } from '../mcp/IMCPTool.ts';
import { agentTexts } from '../templates/agentTexts.ts';
import { findToolById } from '../tools/TOOLS.ts';
import { AgentTriggerType } from '../triggers/AgentTrigger.ts';
import { toolNameIn } from '../triggers/shouldTrigger.ts';
import type { ServerTool } from './callGrammars.ts';

/** A tool that the model may call at any time because of an agent. */
export interface Offer {
  agent: Agent;
  name: string;
  /** Its description for the model. */
  signature: string;
  /** Set for an MCP server's tool with a valid description. */
  serverTool?: ServerTool;
}

export function offersOf(agent: Agent): Offer[] {
  return agent.triggers.flatMap(({ type, data: { tool_json = '', tool_id = '' } = {} }): Offer[] => {
    if (type === AgentTriggerType.ON_MCP_TOOL) {
      const name = toolNameIn(tool_json);
      return [{ agent, name: name ?? '', signature: tool_json, serverTool: name ? JSON.parse(tool_json) : undefined }];
    }
    const tool = type === AgentTriggerType.ON_VEYRA_TOOL ? findToolById(tool_id) : undefined;
    return tool ? [{ agent, name: tool.name, signature: JSON.stringify(convertITool2IMCPTool(tool)) }] : [];
  });
}

/** Splits them into those that fit into `room` bytes and the others. */
export function fitOffers(offers: Offer[], room: number): { fitting: Offer[]; others: Offer[] } {
  const fitting: Offer[] = [];
  const others: Offer[] = [];
  let left = room;
  for (const offer of offers) {
    const size = new TextEncoder().encode(offer.signature).length;
    if (size > left) others.push(offer);
    else {
      fitting.push(offer);
      left -= size;
    }
  }
  return { fitting, others };
}

/** Ids of agents whose omitted tools were reported since the app started. */
const reported = new Set<string>();

export function reportOmittedTools(offers: Offer[]): void {
  for (const agent of new Set(offers.map((offer) => offer.agent))) {
    if (reported.has(agent.id)) continue;
    reported.add(agent.id);
    const tools = offers.filter((offer) => offer.agent === agent).map(({ name }) => name);
    const { name } = agentTexts(agent);
    tell(
      '{{agent}} offers too many tools',
      "This model's context has no room for: {{tools}}. Choose a larger context size, or fewer tools.",
      { agent: name, tools: tools.join(', ') },
    );
  }
}
