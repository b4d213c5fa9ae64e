import { inTurn } from '../../../phone/ports/inTurn.ts';

const DELAY_MS = 2000;

let timer: ReturnType<typeof setTimeout> | undefined;

/** For an open chat, whose user may close the page at any time: the device works without it. See `exchangeTasks`. */
export function exchangeTasksSoon(): void {
  clearTimeout(timer);
  timer = setTimeout(() => {
    const exchange = async () => (await import('./runCollectTasksProcess.ts')).exchangeTasks();
    inTurn('exchange of tasks', exchange).catch((error) => console.warn('No tasks were exchanged:', error));
  }, DELAY_MS);
}
