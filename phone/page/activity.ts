import type { AppActivity } from '../ports/appState.ts';
import { Emitter } from '../ports/events.ts';

/** Whether the app is in view: from the page's visibility, unless a check says otherwise. */
class Activity extends Emitter<{ change: AppActivity }> {
  private ordered: AppActivity | undefined;
  private last: AppActivity = this.now;

  constructor() {
    super();
    document.addEventListener('visibilitychange', () => this.compare());
  }

  get now(): AppActivity {
    return this.ordered ?? (document.visibilityState === 'hidden' ? 'background' : 'active');
  }

  order(state: AppActivity): void {
    this.ordered = state;
    this.compare();
  }

  private compare(): void {
    if (this.now === this.last) return;
    this.last = this.now;
    this.emit('change', this.last);
  }
}

export const activity = new Activity();
