import type { AgentExecutionContext, OnAgentStatus, ToolResult } from '../chat/context/contextSources.ts';
import type { Agent, AgentRunContext, AgentRunResult } from './Agent.ts';
import { ModelCalls } from './calls/ModelCalls.ts';
import type { Intent } from './intents/INTENT.ts';
import type { DoneWork } from './tools/doneTools.ts';
import type { ScrapeWebpage, TriggerResult } from './tools/ITool.ts';
import { textOf } from './tools/textOf.ts';
import { AgentTriggerType } from './triggers/AgentTrigger.ts';
import { describeUnservedWish } from './wishes/describeUnservedWish.ts';
import { type KeptWish, readWish } from './wishes/keptWish.ts';
import { next, type Wish, type WishEvent } from './wishes/Wish.ts';
import { WishReader } from './wishes/WishReader.ts';

const STATUS = '<status>';
const STATUS_END = '</status>';

/** What `HearingUser` and `HearingModel` share: the agents of a chat, and what the newest message has set going. */
export class AgentsCore {
  readonly reader: WishReader;
  readonly calls: ModelCalls;
  /** What the user wants. `follow` says what becomes of it. */
  wish: Wish | null = null;
  /** What was done for the newest message before it was sent again, or another reply to it was asked for. By tools. */
  doneBefore: DoneWork['tools'] | undefined;
  /** What has acted since then, by tool and parameters. Small models repeat their calls. */
  readonly doneNow: NonNullable<AgentExecutionContext['doneNow']> = new Map();
  /** Tells that nobody can set what the newest message asks for. It comes behind the reply, as the model may still call the tool. */
  undone: Parameters<OnAgentStatus> | undefined;
  private shortTermMemory: string | null = null;
  private readonly hostAnswers = new Map<string, Promise<boolean>>();

  constructor(
    /** Only enabled ones. Its parts share the list. */
    readonly agents: Agent[],
    private readonly hasAllAgents: boolean,
    scrapeWebpage: ScrapeWebpage,
    classify: (text: string) => Promise<Intent | null>,
  ) {
    this.calls = new ModelCalls(agents, scrapeWebpage);
    this.reader = new WishReader(agents, classify);
  }

  /** The wish, unless it is over. */
  get open(): Wish | null {
    return this.wish?.stage === 'over' ? null : this.wish;
  }

  /** Only the store knows it when the chat was opened again, or the user has deleted the message. */
  recall(wish?: KeptWish | null): void {
    this.wish = wish ? readWish(wish, this.agents) : null;
  }

  /** Something has happened to the wish, or to another one, which takes its place. */
  follow(event: WishEvent, wish = this.wish): void {
    this.wish = wish && next(wish, event);
  }

  /** Where nobody can set an alarm, it is part of a story. And a server of the user's own may know another calendar. */
  get knowsWhatIsSet(): boolean {
    return this.agents.some(({ needsTime }) => needsTime) && !this.hasTrigger(AgentTriggerType.ON_MCP_TOOL);
  }

  hasTrigger(wanted: AgentTriggerType): boolean {
    return this.agents.some(({ triggers }) => triggers.some(({ type }) => type === wanted));
  }

  /** What the model must know if no agent does what the text asks for. */
  describeUnserved(text: string): Promise<string | undefined> {
    return describeUnservedWish(text, this.agents, this.hasAllAgents, (...status) => {
      this.undone = status;
    });
  }

  contextFor(originalInput: string, context: AgentExecutionContext): AgentRunContext {
    const { hostAnswers, shortTermMemory, doneBefore, doneNow } = this;
    return { ...context, originalInput, startAtToolIndex: 0, shortTermMemory, hostAnswers, doneBefore, doneNow };
  }

  async runAgent(
    agent: Agent,
    input: ToolResult,
    trigger: TriggerResult,
    context: AgentRunContext,
    progress: OnAgentStatus,
  ): Promise<AgentRunResult> {
    const result = await agent.run(input, trigger, context, progress);
    const output = textOf(result.output);
    // Not with a regular expression: on a text with many opening marks it would run for minutes.
    const start = output.indexOf(STATUS);
    const end = output.indexOf(STATUS_END, start);
    const status = start < 0 ? '' : output.slice(start + STATUS.length, end);
    if (end < 0 || !status) return result;
    this.shortTermMemory = status;
    return { ...result, output: (output.slice(0, start) + output.slice(end + STATUS_END.length)).trim() };
  }
}
