/*
 * Reads the call that a model wrote as JSON, finds the tool it names and runs that one through its
 * own execute. The result is the called tool's own. Fields the user typed, if there are any,
 * overrule the model's arguments.
 */
import { t } from '../../../i18n/translation.ts';
import type { ToolResult } from '../../chat/context/contextSources.ts';
import { isRecord } from '../../utils/values.ts';
import type { CreateTool, ITool, ScrapeWebpage } from './ITool.ts';
import { findCalledTool } from './TOOLS.ts';
import { Tool, type ToolStep } from './Tool.ts';
import { textOf } from './textOf.ts';

/** Runs a tool that the model has called. */
export class VeyraToolCallTool extends Tool {
  protected readonly errorPrefix = 'VeyraToolCallTool';

  constructor(
    data: ITool,
    private readonly scrapeWebpage: ScrapeWebpage,
    private readonly createTool: CreateTool,
  ) {
    super(data);
  }

  protected async run({ parameters, previous, trigger, context, progress }: ToolStep): Promise<ToolResult> {
    const json = this.requireText(parameters.tool_json, "the 'tool_json' parameter");
    const call: unknown = JSON.parse(json);
    // Valid JSON that isn't a record and a name without a tool end in the same error below;
    // malformed JSON already throws in the parse.
    const entry = isRecord(call) ? findCalledTool(textOf(call.name)) : undefined;
    if (!entry) throw new Error(`Unable to find a valid Veyra Tool for the input data: ${json}.`);
    const given = (call as Record<string, unknown>).arguments;
    progress(t('Executing Veyra tool: {{name}}...', { name: t(entry.name) }));
    const { typed } = context;
    // Later spreads win, and arguments that are null add nothing.
    const record = { ...entry, parameters: { ...(typeof given === 'object' ? given : {}), ...typed?.fields } };
    const called = { ...context, isCalled: true };
    const tool = this.createTool(record, this.scrapeWebpage);
    if (!typed) return tool.execute(previous, trigger, called, progress);
    // The typed input replaces the previous output only for the called tool.
    const { input: output, regexMatches } = typed;
    return tool.execute({ ...previous, output }, { ...trigger, regexMatches }, called, progress);
  }
}
