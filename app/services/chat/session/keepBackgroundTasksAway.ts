import { phone } from '../../../../phone/ports/phone.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import { isModelsTurn } from '../turns/ChatPhase.ts';
import type { SessionCore } from './SessionCore.ts';

const LEFT_ALONE_MS = 30 * 60_000;

/**
 * Pauses background tasks while the user chats. After half an hour without activity they go on and the engine is
 * unloaded, until the user is active again. Returns the function that ends this.
 */
export function keepBackgroundTasksAway(core: SessionCore): () => void {
  let resume: (() => void) | undefined = TaskMgrService.pauseBackgroundTasks();
  let timer: ReturnType<typeof setTimeout>;

  const letTasksRun = () => {
    const { phase, voice } = core.state;
    if (isModelsTurn(phase) || voice.isOn) return wait();
    core.engine.unloadChat();
    clearTimeout(timer);
    resume?.();
    resume = undefined;
  };
  const wait = () => {
    clearTimeout(timer);
    timer = setTimeout(letTasksRun, LEFT_ALONE_MS);
  };
  const onActivity = () => {
    wait();
    if (resume) return;
    resume = TaskMgrService.pauseBackgroundTasks();
    core.engine.startAgain();
  };

  wait();
  const endings = [
    phone.appState.on('change', (state) => state === 'active' && onActivity()),
    // The performance values change all the time.
    core.store.subscribe((state, before) => state.performance === before.performance && onActivity()),
  ];
  return () => {
    clearTimeout(timer);
    for (const end of endings) end();
    resume?.();
  };
}
