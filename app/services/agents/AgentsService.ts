import { phone } from '../../../phone/ports/phone.ts';
import { INTENT_MODEL_FILE } from '../../config/folders.ts';
import type { AgentExecutionContext, OnAgentStatus, ToolResult } from '../chat/context/contextSources.ts';
import { toolCallOf } from '../chat/turns/replyMarks.ts';
import { tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { isRecord } from '../utils/values.ts';
import { Agent, type AgentRunContext, type AgentRunResult } from './Agent.ts';
import { deleteAgentData, loadAgentData, loadAllAgentsData, saveAgentData } from './agentFiles.ts';
import { allowCalls, type ServerTool } from './calls/callGrammars.ts';
import { offerTools } from './calls/instructCall.ts';
import { findDateOnce } from './findDateOnce.ts';
import type { Intent } from './intents/INTENT.ts';
import { IntentClassifier } from './intents/IntentClassifier.ts';
import { convertITool2IMCPTool } from './mcp/IMCPTool.ts';
import { createTool } from './tools/createTool.ts';
import type { ScrapeWebpage, TriggerResult } from './tools/ITool.ts';
import { findCalledTool, findToolById } from './tools/TOOLS.ts';
import { textOf } from './tools/textOf.ts';
import { AgentTriggerType } from './triggers/AgentTrigger.ts';
import { toolNameIn } from './triggers/shouldTrigger.ts';

/** An agent that stopped until the model has written a tool's call. */
interface Interrupted {
  agent: Agent;
  /** Of the tool behind the one that is called; past the end when there is none. */
  nextToolIndex: number;
  /** What the user's message said; the call can't tell it. */
  dateTime: Date | null;
}

const STATUS = '<status>';
const STATUS_END = '</status>';

/** The agents of one chat: on each message and each reply, one of them may act. */
export class AgentsService {
  static readonly loadAgentData = loadAgentData;
  static readonly loadAllAgentsData = loadAllAgentsData;
  static readonly saveAgentData = saveAgentData;
  static readonly deleteAgentData = deleteAgentData;

  private lastInterruptedAgent: Interrupted | null = null;
  private shortTermMemory: string | null = null;
  private grammar: Promise<string | null> | undefined;

  private constructor(
    private readonly agents: Agent[],
    private readonly scrapeWebpage: ScrapeWebpage,
    private readonly classifier: IntentClassifier,
  ) {}

  static isModelDownloaded(): Promise<boolean> {
    return phone.files.exists(INTENT_MODEL_FILE);
  }

  /** With `agentIds` only these, all of them enabled. */
  static async createInstance(scrapeWebpage: ScrapeWebpage, agentIds?: string[]): Promise<AgentsService> {
    if (!(await AgentsService.isModelDownloaded())) {
      throw new Error('Agents model is not downloaded. Please download the model first.');
    }
    const all = await loadAllAgentsData();
    const chosen = agentIds
      ? all.filter(({ id }) => agentIds.includes(id)).map((agent) => ({ ...agent, enabled: true }))
      : all;
    const agents = chosen.flatMap((data) => {
      try {
        return [new Agent(data, scrapeWebpage)];
      } catch (error) {
        tell('Error loading agent', `${data.name}: ${messageOf(error)}`);
        return [];
      }
    });
    const service = new AgentsService(agents, scrapeWebpage, new IntentClassifier());
    service.prepare();
    return service;
  }

  async dispose(): Promise<void> {
    await this.classifier.release();
  }

  classifyIntent(text: string): Promise<Intent | null> {
    return this.classifier.classify(text);
  }

  /** The enabled agents' own prompts, and the tools that they offer to the model. */
  getSystemPrompt(): string {
    const prompts = this.enabledAgents().flatMap(({ systemPrompt }) => (systemPrompt?.trim() ? [systemPrompt] : []));
    const signatures = this.toolTriggers().flatMap(({ type, data = {} }) => {
      if (type === AgentTriggerType.ON_MCP_TOOL) return data.tool_json ?? [];
      const tool = findToolById(data.tool_id ?? '');
      return tool ? JSON.stringify(convertITool2IMCPTool(tool)) : [];
    });
    return [...prompts, ...(signatures.length ? [offerTools(signatures)] : [])].join('\n\n').trim();
  }

  /** Rules the model's replies while an agent offers it tools. */
  getGrammar(): Promise<string | null> {
    this.grammar ??= this.makeGrammar().catch((error) => {
      console.warn('Replies are written without a grammar for tool calls:', error);
      return null;
    });
    return this.grammar;
  }

  /**
   * Carries out the tool call of a text, and has at most one agent act on it. Gives what the call and the agent gave;
   * nothing after a stop.
   */
  async run(text: string, context: AgentExecutionContext, progress: OnAgentStatus): Promise<ToolResult[]> {
    try {
      const results = await this.act(text, context, progress);
      return context.abortSignal?.aborted ? [] : results;
    } catch (error) {
      if (context.abortSignal?.aborted) return [];
      throw error;
    }
  }

  getAgentExecutionContext(originalInput: string, context: AgentExecutionContext): AgentRunContext {
    return { ...context, originalInput, startAtToolIndex: 0, shortTermMemory: this.shortTermMemory };
  }

  private async act(text: string, context: AgentExecutionContext, progress: OnAgentStatus): Promise<ToolResult[]> {
    const interrupted = this.lastInterruptedAgent;
    this.lastInterruptedAgent = null;
    const runContext = this.getAgentExecutionContext(text, context);
    const called = await this.carryOutCall(text, runContext, interrupted?.dateTime ?? null, progress);
    const results = called ? [called.result] : [];
    const input = called?.result ?? { output: text };
    const next = { ...runContext, doneCall: called?.json };

    if (interrupted && interrupted.nextToolIndex < interrupted.agent.tools.length) {
      const { agent, nextToolIndex, dateTime } = interrupted;
      const trigger = { triggered: true, regexMatches: [], dateTime };
      return [
        ...results,
        await this.runAgent(agent, input, trigger, { ...next, startAtToolIndex: nextToolIndex }, progress),
      ];
    }
    const chosen = await this.chooseAgent(text, context);
    return chosen ? [...results, await this.runAgent(chosen.agent, input, chosen.trigger, next, progress)] : results;
  }

  /** Nothing when the text has no call, or one of a tool that isn't the app's own. */
  private async carryOutCall(
    text: string,
    context: AgentRunContext,
    dateTime: Date | null,
    progress: OnAgentStatus,
  ): Promise<{ json: string; result: ToolResult } | undefined> {
    const call = toolCallOf(text);
    if (!call) return undefined;
    const asked = readCall(call.json);
    const name = isRecord(asked) ? textOf(asked.name) : '';
    const called = findCalledTool(name);
    if (!called) return undefined;
    const record = { toolId: 'veyra-tool-call', ai_decides_input: false, parameters: { tool_json: call.json } };
    const tool = createTool({ ...record, name: '', description: '', icon: '' }, this.scrapeWebpage);
    const trigger = { triggered: true, regexMatches: [call.whole, call.json], dateTime };
    const result = await tool.execute({ output: text }, trigger, context, (message, items) =>
      progress(message, called, items ?? null),
    );
    return { json: call.json, result };
  }

  /** Of those that fire, the one with the most particular triggers; among equals the first. */
  private async chooseAgent(
    text: string,
    context: AgentExecutionContext,
  ): Promise<{ agent: Agent; trigger: TriggerResult } | undefined> {
    const intent =
      !context.is_output && this.hasTrigger(AgentTriggerType.ON_INTENT) ? await this.classifyIntent(text) : null;
    const findDate = findDateOnce(text);
    const judged = await Promise.all(
      this.enabledAgents().map(async (agent) => ({
        agent,
        trigger: await agent.shouldTrigger(text, intent, context, findDate),
      })),
    );
    return judged.filter(({ trigger }) => trigger.triggered).sort((a, b) => scoreOf(b.agent) - scoreOf(a.agent))[0];
  }

  private async runAgent(
    agent: Agent,
    input: ToolResult,
    trigger: TriggerResult,
    context: AgentRunContext,
    progress: OnAgentStatus,
  ): Promise<AgentRunResult> {
    const result = await agent.run(input, trigger, context, progress);
    if (result.waitingForLLM) {
      const { dateTime } = trigger;
      this.lastInterruptedAgent = { agent, nextToolIndex: result.finishedToolIndex + 1, dateTime };
    }
    const output = textOf(result.output);
    // No pattern: in a page that only begins such marks it would search for minutes.
    const start = output.indexOf(STATUS);
    const end = output.indexOf(STATUS_END, start);
    const status = start < 0 ? '' : output.slice(start + STATUS.length, end);
    if (end < 0 || !status) return result;
    this.shortTermMemory = status;
    return { ...result, output: (output.slice(0, start) + output.slice(end + STATUS_END.length)).trim() };
  }

  /** What takes its time at first is there before the first message. */
  private prepare(): void {
    if (this.hasTrigger(AgentTriggerType.ON_INTENT)) this.classifier.prepare();
    if (this.hasTrigger(AgentTriggerType.ON_DATETIME)) findDateOnce('')().catch(console.warn);
  }

  private enabledAgents(): Agent[] {
    return this.agents.filter(({ enabled }) => enabled);
  }

  private toolTriggers() {
    const types: string[] = [AgentTriggerType.ON_MCP_TOOL, AgentTriggerType.ON_VEYRA_TOOL];
    return this.enabledAgents().flatMap(({ triggers }) => triggers.filter(({ type }) => types.includes(type)));
  }

  private hasTrigger(wanted: AgentTriggerType): boolean {
    return this.enabledAgents().some(({ triggers }) => triggers.some(({ type }) => type === wanted));
  }

  private async makeGrammar(): Promise<string | null> {
    const triggers = this.toolTriggers();
    if (!triggers.length) return null;
    const described = triggers.flatMap(({ type, data: { tool_json = '' } = {} }): ServerTool[] =>
      type === AgentTriggerType.ON_MCP_TOOL && toolNameIn(tool_json) ? [JSON.parse(tool_json)] : [],
    );
    return allowCalls(described);
  }
}

/** Small models write broken ones now and then. */
function readCall(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch (cause) {
    throw new Error("The model's tool call can't be read. Ask again, or regenerate the reply.", { cause });
  }
}

function scoreOf({ triggers }: Agent): number {
  const patterns: string[] = [AgentTriggerType.ON_PHRASE, AgentTriggerType.ON_REGEX];
  const points = triggers.map(
    ({ type, exclusivity }) => Number(exclusivity === 'AND') + Number(patterns.includes(type)),
  );
  return points.reduce((sum, point) => sum + 100 * point, 0);
}
