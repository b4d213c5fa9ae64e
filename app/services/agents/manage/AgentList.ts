import { createStore } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import { TEMPORARY } from '../../../config/folders.ts';
import { t } from '../../../i18n/translation.ts';
import { showAndStore } from '../../settings/showAndStore.ts';
import { isConfirmed, tell, tellError } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import type { AgentData } from '../AgentData.ts';
import { agentFileName, deleteAgentData, loadAgentData, loadAllAgentsData, saveAgentData } from '../agentFiles.ts';
import { blankTokens, dropMarkers, revealTokens } from '../mcp/tokens.ts';
import { agentTexts } from '../templates/agentTexts.ts';

interface AgentListState {
  agents: readonly AgentData[];
  search: string;
  hasLoaded: boolean;
}

/** Bytes. A picked film must not be read as text. */
const LARGEST_FILE = 4 << 20;

/** All agents, and what can be done with each. */
export class AgentList {
  readonly state = createStore<AgentListState>(() => ({ agents: [], search: '', hasLoaded: false }));

  constructor(private readonly t: (text: string) => string) {}

  async load(): Promise<void> {
    try {
      this.state.setState({ agents: await loadAllAgentsData() });
    } catch (error) {
      console.error('The agents were not read:', error);
      tell('Error', 'Failed to load agents data.');
    } finally {
      this.state.setState({ hasLoaded: true });
    }
  }

  /** From a file of whatever origin: it gets a new id and waits until the user switches it on. */
  async handleAddAgent(): Promise<void> {
    try {
      const [file] = (await phone.documents.pick()).files;
      if (!file) return;
      if (file.size > LARGEST_FILE) throw new Error(`${file.name} is too large for an agent`);
      const read = dropMarkers(loadAgentData(await phone.files.readText(file.uri)));
      const agent = { ...read, id: crypto.randomUUID(), enabled: false };
      await saveAgentData(agent);
      this.change((agents) => [...agents, agent]);
      tell('Success', 'Import agent successful!');
    } catch (error) {
      tell('Error', `Unable to import agent. Detailed error message: ${messageOf(error)}`);
    }
  }

  async toggleAgent(id: string): Promise<void> {
    const { agents } = this.state.getState();
    const agent = agents.find((one) => one.id === id);
    if (!agent) return;
    const toggled = { ...agent, enabled: !agent.enabled };
    const changed = agents.map((one) => (one === agent ? toggled : one));
    await showAndStore(this.state, { agents: changed }, () => saveAgentData(toggled));
  }

  /** Keys of servers stay here. */
  async shareAgent(agent: AgentData): Promise<void> {
    try {
      const path = `${TEMPORARY}/${agentFileName(agent.id)}`;
      await phone.files.writeText(path, JSON.stringify(blankTokens(agent)));
      await phone.share.open({ path, type: 'application/json' });
    } catch (error) {
      tell(this.t('Error'), `Failed to share agent file: ${messageOf(error)}`);
    }
  }

  async duplicateAgent(agent: AgentData): Promise<void> {
    try {
      const copy = { ...(await revealTokens(agent)), id: crypto.randomUUID(), name: `${agent.name} Copy` };
      await saveAgentData(copy);
      this.change((agents) => agents.flatMap((one) => (one.id === agent.id ? [one, copy] : [one])));
    } catch (error) {
      tellError(error);
    }
  }

  async deleteAgent(id: string): Promise<void> {
    const question = 'Are you sure you wish to delete this agent?';
    if (!(await isConfirmed('Delete Agent', question, { text: 'Delete', style: 'destructive' }))) return;
    try {
      await deleteAgentData(id);
      this.change((agents) => agents.filter((agent) => agent.id !== id));
    } catch (error) {
      tellError(error);
    }
  }

  /** It has been edited and saved. */
  replace(agent: AgentData): void {
    this.change((agents) => agents.map((one) => (one.id === agent.id ? agent : one)));
  }

  private change(change: (agents: readonly AgentData[]) => readonly AgentData[]): void {
    this.state.setState(({ agents }) => ({ agents: change(agents) }));
  }
}

/** By name or description as the list shows them, whatever the letter case. */
export function findAgents(agents: readonly AgentData[], search: string): readonly AgentData[] {
  const wanted = search.toLowerCase();
  return agents.filter((agent) =>
    Object.values(agentTexts(agent, t)).some((text) => text.toLowerCase().includes(wanted)),
  );
}
