import { NotificationService } from '../../notifications/NotificationService.ts';
import type { OnAgentStatus } from '../context/contextSources.ts';
import type { ChatSessionState } from './ChatSessionState.ts';
import type { LoadCountdown } from './LoadCountdown.ts';
import type { SessionCore } from './SessionCore.ts';

const NO_STATUS = {
  agentStatus: null,
  toolStatuses: {},
  inProgressImage: null,
  imageStatus: '',
} satisfies Partial<ChatSessionState>;

/** Whose turn it is, and what the model's helpers report during theirs. */
export class TurnTaking {
  constructor(
    private readonly core: SessionCore,
    private readonly countdown: LoadCountdown,
  ) {}

  async passControlToVeyra(): Promise<void> {
    const { core } = this;
    core.set({ modelHasControl: true });
    core.agentsWork.abort();
    core.vibrate('turn');
    core.services.expressions?.startThinking();
    await core.services.voice?.stopListening();
  }

  passControlToUser({ hasReplied }: { hasReplied: boolean }): void {
    const { core } = this;
    if (core.isClosed) return;
    core.set({ modelHasControl: false, ...NO_STATUS });
    this.countdown.stop();
    core.agentsWork.abort();
    if (hasReplied && !core.isInForeground && core.rules.tellsWhenReady) {
      NotificationService.notifyVeyraCompletedResponse().catch(console.warn);
    }
    const reply = core.state.entries.find(({ characterId }) => characterId !== 'user');
    if (reply) this.adjustExpression(reply.message);
    core.vibrate('turn');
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

  /** The background follows the mood of a text, when the character has a picture for it. */
  adjustExpression(text: string): void {
    this.core.services.expressions?.adjustExpression(text).then(
      (background) => {
        if (background) this.setBackground(background);
      },
      (error) => console.warn('The mood of a text was not found:', error),
    );
  }

  /** A video, once there, goes on over later pictures. */
  setBackground(background: string): void {
    const isVideo = this.core.rules.playsVideoBackground && background.endsWith('.mp4');
    this.core.set(isVideo ? { background, backgroundVideo: background } : { background });
  }
}
