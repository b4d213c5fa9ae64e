import { createStore } from 'zustand/vanilla';
import type { InterimResult, OnAgentStatus } from '../../chat/context/contextSources.ts';
import { scrapeWebpage } from '../../chat/context/tools.ts';
import type { ToolStatus } from '../../chat/session/ChatSessionState.ts';
import { type LinkNavigation, LinkService } from '../../links/LinkService.ts';
import { tell, tellError } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { sleep } from '../../utils/values.ts';
import { Agent, type AgentRunResult } from '../Agent.ts';
import type { AgentData } from '../AgentData.ts';
import { AgentsService } from '../AgentsService.ts';

interface Findings {
  status: string | null;
  /** By the tool's name, in the order of their first words. */
  tools: Readonly<Record<string, ToolStatus>>;
  interimResults: readonly InterimResult[];
  result: AgentRunResult | null;
}

interface AgentTestState extends Findings {
  agent: AgentData | null;
  input: string;
  /** The input is looked at as a model's reply. */
  isOutput: boolean;
  isRunning: boolean;
  viewAll: boolean;
}

const NOTHING: Findings = { status: null, tools: {}, interimResults: [], result: null };

/** The dialog and the link's page come one after the other. */
const PAUSE_MS = 100;

/** Lets one agent loose on a sentence, outside any chat. Its tools really do what they do. */
export class AgentTest {
  readonly state = createStore<AgentTestState>(() => ({
    ...NOTHING,
    agent: null,
    input: '',
    isOutput: false,
    isRunning: false,
    viewAll: false,
  }));
  private readonly left = new AbortController();

  showTestAgentModal(agent: AgentData): void {
    this.state.setState({ ...NOTHING, agent });
  }

  /** A run goes on, and shows its result when it has one. */
  close = (): void => this.state.setState({ agent: null });

  /** The screen is gone: so is the run. */
  leave(): void {
    this.left.abort();
  }

  async executeTestAgent(): Promise<void> {
    const { agent, input, isRunning } = this.state.getState();
    if (isRunning || !agent || !input) return;
    this.state.setState({ ...NOTHING, status: 'Starting agent execution...', isRunning: true });
    // The dialog shows it before the work begins.
    await sleep(PAUSE_MS);
    try {
      const service = await AgentsService.createInstance(scrapeWebpage);
      try {
        await this.run(agent, input, service);
      } catch (error) {
        throw new Error(`Error executing agent: ${messageOf(error)}`);
      } finally {
        await service.dispose();
      }
    } catch (error) {
      this.state.setState({ status: null });
      if (!this.left.signal.aborted) tellError(error);
    } finally {
      this.state.setState({ isRunning: false });
    }
  }

  private async run(data: AgentData, input: string, service: AgentsService): Promise<void> {
    const context = {
      abortSignal: this.left.signal,
      chatHistory: [],
      is_output: this.state.getState().isOutput,
      is_voice_mode: false,
      characterId: 'test-agent',
      sessionId: 'test-agent-session',
      originalInput: input,
      startAtToolIndex: 0,
      shortTermMemory: null,
    };
    const agent = new Agent(data, scrapeWebpage);
    const trigger = await agent.shouldTrigger(input, await service.classifyIntent(input), context);
    if (!trigger.triggered) {
      const status = `Agent ${data.name} was not triggered with the specified input.`;
      return this.state.setState({ status });
    }
    const result = await agent.run({ output: input }, trigger, context, this.report);
    this.state.setState({ result, agent: data });
  }

  private readonly report: OnAgentStatus = (message, tool, items) => {
    this.state.setState(({ tools, interimResults }) => {
      const found = { interimResults: [...interimResults, ...(items ?? [])] };
      if (!tool) return { ...found, status: message };
      const { name, icon } = tool;
      const statuses = [...(tools[name]?.statuses ?? []), message];
      return { ...found, tools: { ...tools, [name]: { name, icon, statuses } } };
    });
  };

  async openAgentLink(link: string, navigation: LinkNavigation): Promise<void> {
    this.close();
    await sleep(PAUSE_MS);
    await LinkService.openLink(link, navigation).catch((error) =>
      tell('Error', `Error opening link: ${messageOf(error)}`),
    );
  }
}
