import { createStore } from 'zustand/vanilla';
import { tell } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { UnsavedDraft } from '../../utils/UnsavedDraft.ts';
import { areObjectsEqual } from '../../utils/values.ts';
import type { AgentData } from '../AgentData.ts';
import { loadAgentData, loadAllAgentsData, saveAgentData, unsavedAgentKey } from '../agentFiles.ts';
import { takenNames } from '../calls/takenNames.ts';
import { rememberOwnServer } from '../mcp/ownServers.ts';
import { revealTokens } from '../mcp/tokens.ts';
import type { ITool } from '../tools/ITool.ts';
import {
  type AgentTrigger,
  type AgentTriggerData,
  type AgentTriggerType,
  type Exclusivity,
  getTriggerDefaultData,
} from '../triggers/AgentTrigger.ts';

interface AgentEditorState {
  /** A copy. The list changes only when it is saved. */
  edited: AgentData | null;
  /** Its server can't have tools of these names: see `takenNames`. */
  takenNames: readonly string[];
  showsTriggerTypes: boolean;
  showsTools: boolean;
  isSaving: boolean;
}

interface Unfinished {
  original: AgentData;
  edited: AgentData;
}

/** Edits one agent. */
export class AgentEditor {
  readonly state = createStore<AgentEditorState>(() => ({
    edited: null,
    takenNames: [],
    showsTriggerTypes: false,
    showsTools: false,
    isSaving: false,
  }));
  private unsaved: UnsavedDraft | undefined;
  private original: AgentData | undefined;

  constructor(private readonly onSaved: (agent: AgentData) => void) {}

  /** Offers unsaved changes of the same agent from the last visit. */
  async handleEditAgent(agent: AgentData): Promise<void> {
    const original = await revealTokens(agent);
    this.original = original;
    this.state.setState({ edited: original, takenNames: takenNames(await loadAllAgentsData(false), agent.id) });
    this.unsaved = new UnsavedDraft(unsavedAgentKey(agent.id));
    const left = await this.unsaved.offerToRestore((json) => {
      const unfinished: Unfinished = JSON.parse(json);
      // It may have been switched on or off in the list.
      const { enabled } = original;
      const before = { ...unfinished.original, enabled };
      return areObjectsEqual(before, JSON.parse(JSON.stringify(original))) ? { ...unfinished.edited, enabled } : null;
    });
    if (left && this.original === original) this.change(left);
  }

  change(changes: Partial<AgentData>): void {
    const { edited } = this.state.getState();
    const { original } = this;
    if (!edited || !original) return;
    const changed: Unfinished = { original, edited: { ...edited, ...changes } };
    this.state.setState({ edited: changed.edited });
    this.unsaved?.save(() => changed);
  }

  /** The new trigger is the first. */
  addTrigger(type: AgentTriggerType): void {
    const trigger: AgentTrigger = { type, data: getTriggerDefaultData(type), exclusivity: 'OR' };
    this.changeTriggers((triggers) => [trigger, ...triggers]);
    this.state.setState({ showsTriggerTypes: false });
  }

  removeTrigger(index: number): void {
    this.changeTriggers((triggers) => triggers.toSpliced(index, 1));
  }

  changeExclusivity(exclusivity: Exclusivity, index: number): void {
    this.changeTriggers((triggers) => triggers.map((one, at) => (at === index ? { ...one, exclusivity } : one)));
  }

  changeTriggerData(changes: AgentTriggerData, index: number): void {
    this.changeTriggers((triggers) =>
      triggers.map((one, at) => (at === index ? { ...one, data: { ...one.data, ...changes } } : one)),
    );
  }

  /** The new tool is the last. Its parameters first have their descriptions as values. */
  addTool(tool: ITool): void {
    this.changeTools((tools) => [...tools, { ...tool, parameters: { ...tool.parameters } }]);
    this.state.setState({ showsTools: false });
  }

  removeTool(index: number): void {
    this.changeTools((tools) => tools.toSpliced(index, 1));
  }

  changeTool(changes: Partial<ITool>, index: number): void {
    this.changeTools((tools) => tools.map((one, at) => (at === index ? { ...one, ...changes } : one)));
  }

  async saveEditingAgent(): Promise<void> {
    const { edited, isSaving } = this.state.getState();
    if (!edited || isSaving) return;
    this.state.setState({ isSaving: true });
    try {
      const known = this.original ? serversOf(this.original) : [];
      await saveAgentData(edited);
      for (const url of serversOf(edited)) if (!known.includes(url)) await rememberOwnServer(url);
      // As it will be read from its file.
      this.onSaved(loadAgentData(JSON.stringify(edited)));
      await this.discard();
    } catch (error) {
      tell('Failed to save agent', messageOf(error));
    } finally {
      this.state.setState({ isSaving: false });
    }
  }

  /** Closes the editor and drops all changes. */
  async discard(): Promise<void> {
    this.state.setState({ edited: null });
    await this.unsaved?.delete();
  }

  /** Closes the editor and keeps unsaved changes for the next visit. */
  async leave(): Promise<void> {
    this.state.setState({ edited: null });
    await this.unsaved?.flush();
  }

  private changeTriggers(change: (triggers: AgentTrigger[]) => AgentTrigger[]): void {
    const { edited } = this.state.getState();
    if (edited) this.change({ triggers: change(edited.triggers) });
  }

  private changeTools(change: (tools: ITool[]) => ITool[]): void {
    const { edited } = this.state.getState();
    if (edited) this.change({ toolsData: change(edited.toolsData) });
  }
}

/** Addresses of the MCP servers that an agent uses. */
const serversOf = ({ toolsData }: AgentData) =>
  toolsData.filter(({ toolId }) => toolId === 'mcp-tool-call').map(({ parameters }) => String(parameters.url));
