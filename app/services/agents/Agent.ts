import { t } from '../../i18n/translation.ts';
import type { AgentExecutionContext, OnAgentStatus, ToolResult } from '../chat/context/contextSources.ts';
import { messageOf } from '../utils/errors.ts';
import type { AgentData } from './AgentData.ts';
import { forceCall } from './calls/callGrammars.ts';
import { instructCall } from './calls/instructCall.ts';
import { findTimeOnce } from './findTimeOnce.ts';
import type { Intent } from './intents/INTENT.ts';
import { agentTexts } from './templates/agentTexts.ts';
import { createTool } from './tools/createTool.ts';
import type { ITool, ScrapeWebpage, TriggerResult } from './tools/ITool.ts';
import { UserRefusal } from './tools/requestWithConsent.ts';
import { setsTime } from './tools/TOOLS.ts';
import { reasonOf, type Tool } from './tools/Tool.ts';
import { textOf } from './tools/textOf.ts';
import { type TypedFields, typedFields } from './tools/typedFields.ts';
import type { AgentTrigger } from './triggers/AgentTrigger.ts';
import { isCondition, NOT_TRIGGERED, shouldTrigger } from './triggers/shouldTrigger.ts';
import { tellFailure } from './wishes/notDone.ts';

export interface AgentRunResult extends ToolResult {
  /** Index of the last tool that ran; -1 without tools. */
  finishedToolIndex: number;
  /** The agent waits until the model has written a tool's call. */
  waitingForLLM: boolean;
  /** Goes with that call. */
  typed?: TypedFields;
  hasFailed?: boolean;
}

export interface AgentRunContext extends AgentExecutionContext {
  /** The JSON of a call in the text that has run already. */
  doneCall?: string;
}

/** Checks whether a text triggers an agent, and runs its tools one after the other. */
export class Agent {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly version: number;
  readonly systemPrompt: string | null;
  readonly enabled: boolean;
  readonly triggers: AgentTrigger[];
  readonly toolsData: ITool[];
  readonly tools: Tool[];
  readonly isImported: boolean;

  /** Fails if one of its tools doesn't exist. */
  constructor(data: AgentData, scrapeWebpage: ScrapeWebpage) {
    this.id = data.id;
    this.name = data.name;
    this.description = data.description;
    this.version = data.version;
    this.systemPrompt = data.systemPrompt || null;
    this.enabled = data.enabled;
    this.triggers = data.triggers;
    this.toolsData = data.toolsData;
    this.tools = data.toolsData.map((tool) => createTool(tool, scrapeWebpage));
    this.isImported = data.isImported ?? false;
  }

  /** Alarms and timers can't be set for a day alone. */
  get needsClockTime(): boolean {
    return this.tools.some(({ toolId }) => toolId === 'set-alarm' || toolId === 'set-timer');
  }

  /** It sets something for a day or time. */
  get needsTime(): boolean {
    return this.tools.some(({ toolId }) => setsTime(toolId));
  }

  /** `regexMatches` of the result are those of all triggers that fired. */
  async shouldTrigger(
    text: string,
    intent: Intent | null,
    context: AgentExecutionContext,
    findAnyTime = findTimeOnce(text),
  ): Promise<TriggerResult> {
    const { triggers } = this;
    const findTime = async () => {
      const time = await findAnyTime();
      return time?.isWholeDay && this.needsClockTime ? null : time;
    };
    let isOrMet = !triggers.some(({ exclusivity }) => exclusivity === 'OR');
    let hasFired = !context.is_output;
    const result: TriggerResult = { triggered: true, regexMatches: [], dateTime: null };
    for (const trigger of triggers) {
      const { triggered, ...found } = await shouldTrigger(trigger, { text, intent, context, findTime });
      if (trigger.exclusivity === (triggered ? 'NOT' : 'AND')) return NOT_TRIGGERED;
      if (!triggered) continue;
      isOrMet ||= trigger.exclusivity === 'OR';
      hasFired ||= !isCondition(trigger, context);
      result.regexMatches.push(...found.regexMatches);
      result.dateTime = found.dateTime ?? result.dateTime;
      result.isByCall ||= found.isByCall;
    }
    return triggers.length && isOrMet && hasFired ? result : NOT_TRIGGERED;
  }

  /** If a tool fails, the model is told. Throws only if the chat is stopped or the user refuses a request. */
  async run(
    input: ToolResult,
    trigger: TriggerResult,
    context: AgentRunContext,
    progress: OnAgentStatus,
  ): Promise<AgentRunResult> {
    const { tools } = this;
    const { name } = agentTexts(this);
    const { startAtToolIndex = 0, abortSignal } = context;
    progress(t('Starting agent {{name}}...', { name }), null, null);
    if (!tools.length) return { ...input, finishedToolIndex: -1, waitingForLLM: false };
    if (startAtToolIndex >= tools.length) {
      throw new Error(`Invalid startAtToolIndex ${startAtToolIndex} for agent ${name} with ${tools.length} tools.`);
    }
    let state = input;
    let finishedToolIndex = startAtToolIndex - 1;
    let waitingForLLM = false;
    let typed: TypedFields | undefined;
    let hasFailed = false;
    let lastReport = '';
    const report: OnAgentStatus = (message, tool, items) => {
      lastReport = message;
      progress(message, tool, items);
    };
    for (const tool of tools.slice(startAtToolIndex)) {
      finishedToolIndex++;
      waitingForLLM = tool.ai_decides_input;
      if (waitingForLLM) typed = typedFor(tool, state, trigger);
      try {
        state = waitingForLLM
          ? await askForCall(tool, state, context)
          : await execute(tool, state, trigger, { ...context, agent: this }, report);
      } catch (error) {
        abortSignal?.throwIfAborted();
        const reason = reasonOf(error);
        if (reason instanceof UserRefusal) throw error;
        tellFailure(tool, reason, progress);
        waitingForLLM = false;
        hasFailed = true;
        state = { output: describeFailure(tool, error), grammar: null };
        break;
      }
      if (waitingForLLM) break;
    }
    abortSignal?.throwIfAborted();
    // Otherwise the model may claim that it can't do what has just been done.
    if (!context.is_output && state.output === '') state = { ...state, output: lastReport };
    progress(t(waitingForLLM ? 'Agent {{name}} triggered.' : 'Agent {{name}} completed.', { name }), null, null);
    return { ...state, finishedToolIndex, waitingForLLM, typed, hasFailed };
  }
}

function typedFor(tool: Tool, { output }: ToolResult, { regexMatches }: TriggerResult): TypedFields | undefined {
  const fields = typedFields(tool);
  return Object.keys(fields).length ? { fields, input: output, regexMatches } : undefined;
}

async function askForCall(
  tool: Tool,
  { output }: ToolResult,
  { originalInput, room }: AgentRunContext,
): Promise<ToolResult> {
  await tool.prepare();
  const found = output === originalInput ? '' : textOf(output);
  return { output: instructCall(tool, found, room), grammar: await forceCall(tool) };
}

async function execute(
  tool: Tool,
  state: ToolResult,
  trigger: TriggerResult,
  context: AgentRunContext,
  progress: OnAgentStatus,
): Promise<ToolResult> {
  const { doneCall } = context;
  if (doneCall !== undefined && tool.toolId === 'veyra-tool-call') {
    // The call ran before any agent was chosen. `state` is its result.
    const { tool_json } = tool.transformParameters(textOf(state.output), trigger.regexMatches, context);
    if (tool_json === doneCall) return state;
  }
  return tool.execute(state, trigger, context, (message, items) => progress(message, tool.shownAs, items ?? null));
}

/** For the model. */
export const describeFailure = ({ name }: Pick<Tool, 'name'>, error: unknown): string =>
  `{{char}} encountered an error running tool ${name}. The detailed error message: ${messageOf(error)}. Let {{user}} know there was an error calling the tool.`;
