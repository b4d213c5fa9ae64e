/*
 * Combines the page's visibility with an optional override, and emits a change when the resulting
 * state differs from the last one known.
 */
import type { AppActivity } from '../ports/appState.ts';
import { Emitter } from '../ports/events.ts';

/** Whether the app is in the foreground. Tests can override the page's visibility. */
class Activity extends Emitter<{ change: AppActivity }> {
  private overridden: AppActivity | undefined;
  private last: AppActivity = this.now;

  constructor() {
    super();
    document.addEventListener('visibilitychange', () => this.compare());
  }

  get now(): AppActivity {
    return this.overridden ?? (document.visibilityState === 'hidden' ? 'background' : 'active');
  }

  override(state: AppActivity): void {
    this.overridden = state;
    this.compare();
  }

  private compare(): void {
    // An override to 'active' on a page that already counts as active emits nothing.
    if (this.now === this.last) return;
    this.last = this.now;
    this.emit('change', this.last);
  }
}

export const activity = new Activity();
