import type { AgentExecutionContext, ToolResult } from '../../chat/context/contextSources.ts';
import { messageOf } from '../../utils/errors.ts';
import { truncate } from '../../utils/text.ts';
import type { ITool, ToolProgressCallback, TriggerResult } from './ITool.ts';
import { findToolById } from './TOOLS.ts';
import { textOf } from './textOf.ts';

/** What a tool works with. */
export interface ToolStep {
  /** With all placeholders filled in. */
  parameters: Record<string, unknown>;
  previous: ToolResult;
  trigger: TriggerResult;
  context: AgentExecutionContext;
  /** Fails when the tool has been stopped meanwhile: nothing behind it happens any more. */
  progress: ToolProgressCallback;
}

/** Letters of a report or a failure: some quote all that a server sent. */
const LONGEST_MESSAGE = 1500;

/** Turns the result of the tool before it into a new one. */
export abstract class Tool implements ITool {
  readonly toolId: string;
  readonly name: string;
  readonly description: string;
  readonly icon: string;
  readonly ai_decides_input: boolean;
  readonly parameters: Record<string, unknown>;
  /** Its failures begin with it. */
  protected abstract readonly failsAs: string;

  constructor({ toolId, ai_decides_input, parameters }: ITool) {
    const entry = findToolById(toolId);
    if (!entry) throw new Error(`Tool with id ${toolId} not found.`);
    this.toolId = toolId;
    this.name = entry.name;
    this.description = entry.description;
    this.icon = entry.icon;
    this.ai_decides_input = ai_decides_input;
    this.parameters = parameters;
  }

  protected abstract run(step: ToolStep): Promise<ToolResult>;

  /** A stop of the chat ends it at once. The grammar for the next reply is handed on. */
  async execute(
    previous: ToolResult,
    trigger: TriggerResult,
    context: AgentExecutionContext,
    progress: ToolProgressCallback,
  ): Promise<ToolResult> {
    const { abortSignal } = context;
    const report: ToolProgressCallback = (message, items) => {
      if (abortSignal?.aborted) throw stopped();
      progress(truncate(message, LONGEST_MESSAGE), items);
    };
    try {
      if (abortSignal?.aborted) throw stopped();
      const parameters = this.transformParameters(textOf(previous.output), trigger.regexMatches, context);
      const work = this.run({ parameters, previous, trigger, context, progress: report });
      const result = await (abortSignal ? Promise.race([work, stopOf(abortSignal)]) : work);
      return { grammar: previous.grammar, ...result };
    } catch (error) {
      const reason = truncate(messageOf(error), LONGEST_MESSAGE);
      throw new Error(`${this.failsAs}: Error executing tool: ${reason}`, { cause: error });
    }
  }

  /**
   * Fills "{{match$0}}" and so on, "{{input}}" and "{{short_term_memory}}", in this order: what one puts in may hold the
   * next. Other placeholders stay for the chat, and values that aren't texts as they are.
   */
  transformParameters(
    output: string,
    matches: readonly string[],
    { shortTermMemory }: Pick<AgentExecutionContext, 'shortTermMemory'>,
  ): Record<string, unknown> {
    const fill = (template: string) =>
      this.replaceRegexMatches(template, matches)
        .replaceAll('{{input}}', () => output)
        .replaceAll('{{short_term_memory}}', () => shortTermMemory ?? '');
    const filled = Object.entries(this.parameters).map(([name, value]) => [
      name,
      typeof value === 'string' ? fill(value) : value,
    ]);
    return Object.fromEntries(filled);
  }

  private replaceRegexMatches(template: string, matches: readonly string[]): string {
    return matches.reduce((text, match, index) => text.replaceAll(`{{match$${index}}}`, () => match ?? ''), template);
  }

  /** The text of a parameter that it can't work without; `what` names that in the failure. */
  protected needed(value: unknown, what: string): string {
    const text = textOf(value);
    if (!text) throw new Error(`Tool ${this.toolId} requires ${what}.`);
    return text;
  }
}

const stopped = () => new Error('It was stopped');

const stopOf = (signal: AbortSignal) =>
  new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(stopped()), { once: true });
  });
