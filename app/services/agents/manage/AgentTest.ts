import { createStore } from 'zustand/vanilla';
import { t } from '../../../i18n/translation.ts';
import type { InterimResult, OnAgentStatus } from '../../chat/context/contextSources.ts';
import { scrapeWebpage } from '../../chat/context/runTool.ts';
import type { ToolStatus } from '../../chat/session/ChatSessionState.ts';
import { type LinkNavigation, LinkService } from '../../links/LinkService.ts';
import { tell, tellError, translateError } from '../../utils/alerts.ts';
import { sleep } from '../../utils/values.ts';
import { Agent, type AgentRunResult } from '../Agent.ts';
import type { AgentData } from '../AgentData.ts';
import { AgentsService } from '../AgentsService.ts';
import { agentTexts } from '../templates/agentTexts.ts';
import { forgetDone } from '../tools/doneTools.ts';

interface Findings {
  status: string | null;
  /** By the tool's name. */
  tools: Readonly<Record<string, ToolStatus>>;
  interimResults: readonly InterimResult[];
  result: AgentRunResult | null;
}

interface AgentTestState extends Findings {
  agent: AgentData | null;
  input: string;
  /** Treats the input as a reply of the model. */
  isOutput: boolean;
  isRunning: boolean;
  viewAll: boolean;
}

const NO_FINDINGS: Findings = { status: null, tools: {}, interimResults: [], result: null };

const PAUSE_MS = 100;
const SESSION = 'test-agent-session';

/** Runs one agent with a test sentence, outside any chat. Its tools really run. */
export class AgentTest {
  readonly state = createStore<AgentTestState>(() => ({
    ...NO_FINDINGS,
    agent: null,
    input: '',
    isOutput: false,
    isRunning: false,
    viewAll: false,
  }));
  private readonly closing = new AbortController();

  showTestAgentModal(agent: AgentData): void {
    this.state.setState({ ...NO_FINDINGS, agent });
  }

  /** A run continues, and opens the dialog again when it has a result. */
  close = (): void => this.state.setState({ agent: null });

  /** Called when the screen closes. Stops the run. */
  leave(): void {
    this.closing.abort();
  }

  async executeTestAgent(): Promise<void> {
    const { agent, input, isRunning } = this.state.getState();
    if (isRunning || !agent || !input) return;
    this.state.setState({ ...NO_FINDINGS, status: 'Starting agent execution...', isRunning: true });
    // Lets the dialog show the status first.
    await sleep(PAUSE_MS);
    try {
      const service = await AgentsService.createInstance(scrapeWebpage);
      try {
        await this.run(agent, input, service);
      } catch (error) {
        throw new Error(t('Error executing agent: {{error}}', { error: translateError(error) }));
      } finally {
        await service.dispose();
        await forgetDone({ sessionId: SESSION });
      }
    } catch (error) {
      this.state.setState({ status: null });
      if (!this.closing.signal.aborted) tellError(error);
    } finally {
      this.state.setState({ isRunning: false });
    }
  }

  private async run(data: AgentData, input: string, service: AgentsService): Promise<void> {
    const context = {
      abortSignal: this.closing.signal,
      chatHistory: [],
      is_output: this.state.getState().isOutput,
      is_voice_mode: false,
      characterId: 'test-agent',
      sessionId: SESSION,
      originalInput: input,
      startAtToolIndex: 0,
      shortTermMemory: null,
    };
    const agent = new Agent(data, scrapeWebpage);
    const trigger = await agent.shouldTrigger(input, await service.classifyIntent(input), context);
    if (!trigger.triggered) {
      const status = t('Agent {{name}} was not triggered with the specified input.', { name: agentTexts(data).name });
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
      tell('Error', 'Error opening link: {{error}}', { error }),
    );
  }
}
