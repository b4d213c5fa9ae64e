import { phone } from '../../../phone/ports/phone.ts';
import { INTENT_MODEL_FILE } from '../../config/folders.ts';
import type { AgentExecutionContext, OnAgentStatus, ToolResult } from '../chat/context/contextSources.ts';
import { tell } from '../utils/alerts.ts';
import { askForTime } from '../utils/tagger/askTagger.ts';
import type { MeantTime } from '../utils/tagger/time/readTime.ts';
import { truncate } from '../utils/text.ts';
import { isRecord } from '../utils/values.ts';
import { Agent, type AgentRunContext, type AgentRunResult } from './Agent.ts';
import { deleteAgentData, loadAgentData, loadAllAgentsData, saveAgentData } from './agentFiles.ts';
import { allowCalls } from './calls/callGrammars.ts';
import { callIn, withoutQuotedCalls } from './calls/callIn.ts';
import { offerTools } from './calls/instructCall.ts';
import { fitOffers, type Offer, offersOf, reportOmittedTools } from './calls/offers.ts';
import { findTimeOnce } from './findTimeOnce.ts';
import type { Intent } from './intents/INTENT.ts';
import { IntentClassifier } from './intents/IntentClassifier.ts';
import { createTool } from './tools/createTool.ts';
import { forgetDone } from './tools/doneTools.ts';
import type { ScrapeWebpage, TriggerResult } from './tools/ITool.ts';
import { UserRefusal } from './tools/requestWithConsent.ts';
import { findCalledTool } from './tools/TOOLS.ts';
import { reasonOf } from './tools/Tool.ts';
import { textOf } from './tools/textOf.ts';
import { AgentTriggerType } from './triggers/AgentTrigger.ts';
import { toolNameIn } from './triggers/shouldTrigger.ts';

/** An agent that waits until the model has written a tool's call. */
interface Interrupted {
  agent: Agent;
  /** Index of the tool after the called one. Equals the number of tools if that was the last. */
  nextToolIndex: number;
  /** The time that the user's message means, which the call doesn't contain. */
  dateTime: MeantTime | null;
}

const MAX_NAME_LENGTH = 100;
const STATUS = '<status>';
const STATUS_END = '</status>';

/** The agents of one chat: on each message and each reply, one of them may act. */
export class AgentsService {
  static readonly loadAgentData = loadAgentData;
  static readonly loadAllAgentsData = loadAllAgentsData;
  static readonly saveAgentData = saveAgentData;
  static readonly deleteAgentData = deleteAgentData;

  private lastInterruptedAgent: Interrupted | null = null;
  /** The user's last message, if it was for an agent but had no time, and this agent. */
  private undated: { agent: Agent; text: string } | null = null;
  private shortTermMemory: string | null = null;
  private readonly hostAnswers = new Map<string, Promise<boolean>>();
  /** Tools that the system prompt describes. */
  private offers: Offer[] | undefined;
  private grammar: Promise<string | null> | undefined;

  private constructor(
    /** Only enabled agents. */
    private readonly agents: Agent[],
    private readonly scrapeWebpage: ScrapeWebpage,
    private readonly classifier: IntentClassifier,
  ) {}

  static isModelDownloaded(): Promise<boolean> {
    return phone.files.exists(INTENT_MODEL_FILE);
  }

  /** With `agentIds` it uses only these agents, even if they are disabled. */
  static async createInstance(scrapeWebpage: ScrapeWebpage, agentIds?: string[]): Promise<AgentsService> {
    if (!(await AgentsService.isModelDownloaded())) {
      throw new Error('Agents model is not downloaded. Please download the model first.');
    }
    const all = await loadAllAgentsData();
    const chosen = agentIds
      ? all.filter(({ id }) => agentIds.includes(id)).map((agent) => ({ ...agent, enabled: true }))
      : all;
    const enabled = chosen.filter((data) => data.enabled);
    const agents = enabled.flatMap((data) => {
      try {
        return [new Agent(data, scrapeWebpage)];
      } catch (error) {
        tell('Error loading agent', '{{name}}: {{error}}', { name: data.name, error });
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

  /** The agents' own prompts, and the descriptions of tools that fit into `room` bytes. */
  getSystemPrompt(room = Number.POSITIVE_INFINITY): string {
    const prompts = this.agents.flatMap(({ systemPrompt }) => (systemPrompt?.trim() ? [systemPrompt] : []));
    const { fitting, others } = fitOffers(this.agents.flatMap(offersOf), room);
    this.offers = fitting;
    this.grammar = undefined;
    reportOmittedTools(others);
    const signatures = fitting.map(({ signature }) => signature);
    return [...prompts, ...(signatures.length ? [offerTools(signatures)] : [])].join('\n\n').trim();
  }

  /** The grammar for replies, if the model may call tools. */
  getGrammar(): Promise<string | null> {
    this.grammar ??= this.makeGrammar().catch((error) => {
      console.warn('Replies are written without a grammar for tool calls:', error);
      return null;
    });
    return this.grammar;
  }

  /**
   * Runs the tool call in a text and at most one agent. Gives the results of both, or none if the chat was stopped.
   */
  async run(text: string, context: AgentExecutionContext, progress: OnAgentStatus): Promise<ToolResult[]> {
    try {
      const results = await this.act(text, context, progress);
      return context.abortSignal?.aborted ? [] : results;
    } catch (error) {
      const reason = reasonOf(error);
      if (context.abortSignal?.aborted || reason instanceof UserRefusal) return [];
      console.warn('A call of the model failed:', error);
      throw reason;
    }
  }

  getAgentExecutionContext(originalInput: string, context: AgentExecutionContext): AgentRunContext {
    const { hostAnswers, shortTermMemory } = this;
    return { ...context, originalInput, startAtToolIndex: 0, shortTermMemory, hostAnswers };
  }

  private async act(text: string, context: AgentExecutionContext, progress: OnAgentStatus): Promise<ToolResult[]> {
    // Only a reply can contain the call. The user's next message ends the waiting.
    const interrupted = context.is_output ? this.lastInterruptedAgent : null;
    this.lastInterruptedAgent = null;
    if (!context.is_output) await forgetDone(context);
    const runContext = this.getAgentExecutionContext(text, context);
    const called = await this.carryOutCall(text, runContext, interrupted?.dateTime ?? null, progress);
    const results = called ? [called.result] : [];
    const input = called?.result ?? { output: text };
    const next = { ...runContext, doneCall: called?.json };

    // Without the call the agent can't continue: the model may have asked a question instead.
    if (called && interrupted && interrupted.nextToolIndex < interrupted.agent.tools.length) {
      const { agent, nextToolIndex, dateTime } = interrupted;
      const trigger = { triggered: true, regexMatches: [], dateTime };
      const resumed = { ...next, startAtToolIndex: nextToolIndex };
      return [...results, await this.runAgent(agent, input, trigger, resumed, progress)];
    }
    const chosen = await this.chooseAgent(withoutQuotedCalls(text, context), context);
    if (chosen) {
      const result = await this.runAgent(chosen.agent, input, chosen.trigger, next, progress);
      if (!chosen.agent.tools.length) return results;
      // The agent may only have passed on the call's result.
      return result.output === called?.result.output ? [result] : [...results, result];
    }
    if (this.undated && !context.is_output) return [...results, { output: NO_TIME }];
    const unanswered = context.is_output && !called ? callIn(text, context) : undefined;
    return unanswered ? [{ output: describeUnknownTool(unanswered.json) }] : results;
  }

  /** Undefined if the text has no call of one of the app's own tools. */
  private async carryOutCall(
    text: string,
    context: AgentRunContext,
    dateTime: MeantTime | null,
    progress: OnAgentStatus,
  ): Promise<{ json: string; result: ToolResult } | undefined> {
    const call = callIn(text, context);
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

  /** Of all triggered agents the one with the strictest triggers; of equal ones the first. */
  private async chooseAgent(
    text: string,
    context: AgentExecutionContext,
  ): Promise<{ agent: Agent; trigger: TriggerResult } | undefined> {
    const intent =
      !context.is_output && this.hasTrigger(AgentTriggerType.ON_INTENT) ? await this.classifyIntent(text) : null;
    const findTime = findTimeOnce(text);
    const findTriggered = async (agents: Agent[], find = findTime) => {
      const results = await Promise.all(
        agents.map(async (agent) => ({ agent, trigger: await agent.shouldTrigger(text, intent, context, find) })),
      );
      return results.filter(({ trigger }) => trigger.triggered).sort((a, b) => scoreOf(b.agent) - scoreOf(a.agent))[0];
    };
    const chosen = await findTriggered(this.agents);
    if (context.is_output) return chosen;
    const open = this.undated;
    this.undated = null;
    if (chosen && !chosen.trigger.dateTime?.isWholeDay) return chosen;
    const answer = open && !chosen ? await findTime() : null;
    if (open && answer) {
      const dateTime = (await askForTime(text, open.text)) ?? answer;
      if (!dateTime.isWholeDay) {
        return { agent: open.agent, trigger: { triggered: true, regexMatches: [], dateTime } };
      }
      // "Tomorrow", but when?
      this.undated = { agent: open.agent, text: `${open.text}, ${text}` };
      return undefined;
    }
    const undated = await findTriggered(
      this.agents.filter(({ needsClockTime }) => needsClockTime),
      async () => ANY_TIME,
    );
    // "Remind me tomorrow" is no event.
    if (chosen && !(undated && scoreOf(undated.agent) > scoreOf(chosen.agent))) return chosen;
    this.undated = undated ? { agent: undated.agent, text } : null;
    return undefined;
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
    // Not with a regular expression: on a text with many opening marks it would run for minutes.
    const start = output.indexOf(STATUS);
    const end = output.indexOf(STATUS_END, start);
    const status = start < 0 ? '' : output.slice(start + STATUS.length, end);
    if (end < 0 || !status) return result;
    this.shortTermMemory = status;
    return { ...result, output: (output.slice(0, start) + output.slice(end + STATUS_END.length)).trim() };
  }

  /** Loads models in advance, so that the first message doesn't have to wait. */
  private prepare(): void {
    if (this.hasTrigger(AgentTriggerType.ON_INTENT)) this.classifier.prepare();
    if (this.hasTrigger(AgentTriggerType.ON_DATETIME)) findTimeOnce('')().catch(console.warn);
  }

  private hasTrigger(wanted: AgentTriggerType): boolean {
    return this.agents.some(({ triggers }) => triggers.some(({ type }) => type === wanted));
  }

  private async makeGrammar(): Promise<string | null> {
    const offers = this.offers ?? this.agents.flatMap(offersOf);
    return offers.length ? allowCalls(offers.flatMap(({ serverTool }) => serverTool ?? [])) : null;
  }
}

/** Shows whether only the time is missing. */
const ANY_TIME: MeantTime = { start: new Date(), end: null, isWholeDay: false };

/** The model must not claim that an alarm is set if it isn't. */
const NO_TIME =
  "Neither an alarm nor a timer has been set: {{user}}'s message names no time for it. If {{user}} wants one, {{char}} should ask when.";

/** Small models sometimes write invalid JSON. */
function readCall(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch (cause) {
    throw new Error("The model's tool call can't be read. Ask again, or regenerate the reply.", { cause });
  }
}

const describeUnknownTool = (json: string): string =>
  `There is no tool "${truncate(toolNameIn(json) ?? '', MAX_NAME_LENGTH)}". {{char}} should answer {{user}} without it.`;

function scoreOf({ triggers }: Agent): number {
  const patterns: string[] = [AgentTriggerType.ON_PHRASE, AgentTriggerType.ON_REGEX];
  const points = triggers.map(
    ({ type, exclusivity }) => Number(exclusivity === 'AND') + Number(patterns.includes(type)),
  );
  return points.reduce((sum, point) => sum + 100 * point, 0);
}
