import type { OnAgentStatus } from '../context/contextSources.ts';
import type { ChatSessionState } from './ChatSessionState.ts';
import { adjustExpression, prepareExpressions } from './expressions.ts';
import type { SessionCore } from './SessionCore.ts';

const NO_STATUS = {
  agentStatus: null,
  toolStatuses: {},
  inProgressImage: null,
  imageStatus: '',
} satisfies Partial<ChatSessionState>;

/** The turn goes from one to the other, and what the model's helpers report during theirs. */
export class TurnTaking {
  constructor(private readonly core: SessionCore) {}

  passControlToVeyra(): void {
    const { core } = this;
    core.move('turn begun');
    core.agentsWork.abort();
    core.vibrate('turn');
    core.helpers.voice?.beginModelsTurn();
  }

  passControlToUser({ hasReplied }: { hasReplied: boolean }): void {
    const { core } = this;
    if (core.isClosed) return;
    core.set(NO_STATUS);
    core.passTurnToUser(hasReplied && core.rules.tellsWhenReady);
    core.agentsWork.abort();
    const reply = core.state.entries.find(({ characterId }) => characterId !== 'user');
    if (reply) adjustExpression(core, reply.message);
    else prepareExpressions(core);
    core.helpers.voice?.beginUsersTurn();
  }

  /** Changes nothing when there is nothing to clear. */
  clearStatuses(): void {
    const { agentStatus, inProgressImage, imageStatus } = this.core.state;
    if (agentStatus !== null || inProgressImage || imageStatus) this.core.set(NO_STATUS);
  }

  readonly onAgentStatusCallback: OnAgentStatus = (status, tool, items) => {
    const { toolStatuses, interimResults } = this.core.state;
    const changes: Partial<ChatSessionState> = { agentStatus: status };
    if (tool) {
      const statuses = [...(toolStatuses[tool.name]?.statuses ?? []), status];
      changes.toolStatuses = { ...toolStatuses, [tool.name]: { name: tool.name, icon: tool.icon, statuses } };
    }
    if (items?.length) changes.interimResults = [...items, ...interimResults];
    this.core.set(changes);
  };
}
