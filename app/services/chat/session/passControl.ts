/*
 * Hands the turn back and forth between model and user, and shows in between what the agents
 * report. Both handovers abort the agents' work and tell the voice, if there is one. Status texts
 * last for one turn and are cleared together, whereas result cards stay in the state.
 */
import { isSettled } from '../../agents/wishes/notDone.ts';
import { areObjectsEqual } from '../../utils/values.ts';
import type { InterimResult, OnAgentStatus } from '../context/contextSources.ts';
import type { ChatSessionState } from './ChatSessionState.ts';
import { adjustExpression, prepareExpressions } from './expressions.ts';
import type { SessionCore } from './SessionCore.ts';

const NO_STATUS = {
  agentStatus: null,
  toolStatuses: {},
  inProgressImage: null,
  imageStatus: '',
} satisfies Partial<ChatSessionState>;

export function passControlToVeyra(core: SessionCore): void {
  core.move('turn begun');
  core.agentsWork.abort();
  core.vibrate('turn');
  core.voice?.beginModelsTurn();
}

export function passControlToUser(core: SessionCore, { hasReplied }: { hasReplied: boolean }): void {
  // A reply may end after the chat was closed: then neither state nor voice is touched.
  if (core.isClosed) return;
  core.set(NO_STATUS);
  core.passTurnToUser(hasReplied && core.rules.tellsWhenReady);
  core.agentsWork.abort();
  // Entries run from newest to oldest, so this finds the latest reply, even if the user has
  // written since.
  const reply = core.state.entries.find(({ characterId }) => characterId !== 'user');
  if (reply) adjustExpression(core, reply.message);
  else prepareExpressions(core);
  core.voice?.beginUsersTurn();
}

/** The state stays the same object when there is nothing to clear. */
export function clearStatuses(core: SessionCore): void {
  const { agentStatus, inProgressImage, imageStatus } = core.state;
  // An empty `agentStatus` is still a status to clear, since only null means none.
  if (agentStatus !== null || inProgressImage || imageStatus) core.set(NO_STATUS);
}

/** Shows what the agents report. */
export const onAgentStatusCallback =
  (core: SessionCore): OnAgentStatus =>
  (status, tool, items) => {
    const { toolStatuses, interimResults } = core.state;
    const changes: Partial<ChatSessionState> = { agentStatus: status };
    if (tool) {
      // Reports of one tool add up: "Searching" and then "Done" give both, in that order. List and
      // map are built anew, so the earlier state isn't changed.
      const statuses = [...(toolStatuses[tool.name]?.statuses ?? []), status];
      changes.toolStatuses = { ...toolStatuses, [tool.name]: { name: tool.name, icon: tool.icon, statuses } };
    }
    if (items?.length) {
      // What was done for a message is shown again with another reply to it.
      const isSame = (one: InterimResult, other: InterimResult) =>
        areObjectsEqual(one, other) || Boolean(one.link && !one.documentId && one.link === other.link);
      // An earlier card goes when a new one settles or repeats it. The new cards are then put in
      // front.
      const earlier = interimResults.filter(
        (result) => !isSettled(result, items) && !items.some((item) => isSame(result, item)),
      );
      changes.interimResults = [...items, ...earlier];
    }
    core.set(changes);
  };
