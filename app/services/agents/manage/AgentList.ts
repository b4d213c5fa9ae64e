import { createStore } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import { TEMPORARY } from '../../../config/folders.ts';
import { t } from '../../../i18n/translation.ts';
import { showAndStore } from '../../settings/showAndStore.ts';
import { isConfirmed, tell, tellError } from '../../utils/alerts.ts';
import { matchesSearch } from '../../utils/text.ts';
import type { AgentData } from '../AgentData.ts';
import {
  agentFileName,
  deleteOrReset,
  loadAgentData,
  loadAllAgentsData,
  moveUnsavedAgent,
  saveAgentData,
} from '../agentFiles.ts';
import { blankTokens, dropMarkers, revealTokens } from '../mcp/tokens.ts';
import { AGENT_TEMPLATES } from '../templates/AGENT_TEMPLATES.ts';
import { agentTexts } from '../templates/agentTexts.ts';
import { recipientsOf } from '../tools/addresses.ts';
import { withoutSecrets } from '../tools/secrets.ts';

interface AgentListState {
  agents: readonly AgentData[];
  search: string;
  hasLoaded: boolean;
}

/** In bytes. Otherwise a picked video would be read as text. */
const MAX_FILE_SIZE = 4 << 20;

/** The list of all agents. */
export class AgentList {
  readonly state = createStore<AgentListState>(() => ({ agents: [], search: '', hasLoaded: false }));

  async load(): Promise<void> {
    try {
      await moveUnsavedAgent();
      this.state.setState({ agents: await loadAllAgentsData() });
    } catch (error) {
      console.error('The agents were not read:', error);
      tell('Error', 'Failed to load agents data.');
    } finally {
      this.state.setState({ hasLoaded: true });
    }
  }

  /** Imports an agent from a file. It gets a new id and is disabled at first. */
  async handleAddAgent(): Promise<void> {
    try {
      const [file] = (await phone.documents.pick()).files;
      if (!file) return;
      if (file.size > MAX_FILE_SIZE) throw new Error(t('{{file}} is too large for an agent', { file: file.name }));
      const read = dropMarkers(loadAgentData(await phone.files.readText(file.uri)));
      const agent = { ...read, id: crypto.randomUUID(), enabled: false, isImported: true };
      await saveAgentData(agent);
      this.change((agents) => [...agents, agent]);
      const hosts = recipientsOf(agent);
      if (!hosts.length) tell('Success', 'Import agent successful!');
      else {
        const message =
          'Import agent successful! It can send what is written in your chats, and what it reads, to {{hosts}}.';
        tell('Success', message, { hosts: hosts.join(', ') });
      }
    } catch (error) {
      tell('Error', 'Unable to import agent. Detailed error message: {{error}}', { error });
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

  /** The shared file has no API keys. */
  async shareAgent(agent: AgentData): Promise<void> {
    try {
      const path = `${TEMPORARY}/${agentFileName(agent.id)}`;
      await phone.files.writeText(path, JSON.stringify(blankTokens(agent), withoutSecrets));
      await phone.share.open({ path, type: 'application/json' });
    } catch (error) {
      tell('Error', 'Failed to share agent file: {{error}}', { error });
    }
  }

  /** Gives the name of the copy. */
  async duplicateAgent(agent: AgentData): Promise<string | undefined> {
    try {
      const copy = {
        ...(await revealTokens(agent)),
        id: crypto.randomUUID(),
        name: t('{{name}} Copy', { name: agentTexts(agent).name }),
      };
      await saveAgentData(copy);
      this.change((agents) => agents.flatMap((one) => (one.id === agent.id ? [one, copy] : [one])));
      return copy.name;
    } catch (error) {
      tellError(error);
    }
  }

  async deleteAgent(id: string): Promise<void> {
    const question = AGENT_TEMPLATES.some((template) => template.id === id)
      ? 'It comes with Veyra: it will be reset and switched off.'
      : 'Are you sure you wish to delete this agent?';
    if (!(await isConfirmed('Delete Agent', question, { text: 'Delete', style: 'destructive' }))) return;
    try {
      const reset = await deleteOrReset(id);
      this.change((agents) => agents.flatMap((agent) => (agent.id === id ? (reset ?? []) : agent)));
    } catch (error) {
      tellError(error);
    }
  }

  /** Called when it has been edited and saved. */
  replace(agent: AgentData): void {
    this.change((agents) => agents.map((one) => (one.id === agent.id ? agent : one)));
  }

  private change(change: (agents: readonly AgentData[]) => readonly AgentData[]): void {
    this.state.setState(({ agents }) => ({ agents: change(agents) }));
  }
}

/** Searches names and descriptions as they are shown, ignoring case. */
export function findAgents(agents: readonly AgentData[], search: string): readonly AgentData[] {
  return agents.filter((agent) => matchesSearch(search, ...Object.values(agentTexts(agent))));
}
