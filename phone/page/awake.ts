import type { Awake } from '../ports/awake.ts';
import { inTurn } from '../ports/inTurn.ts';

const holders = new Set<string>();
let lock: WakeLockSentinel | undefined;

/** Browsers drop the lock when the page is hidden, so it is taken again when the page is back. */
const adjust = () =>
  inTurn(holders, async () => {
    if (!holders.size) {
      await lock?.release();
      lock = undefined;
    } else if (document.visibilityState === 'visible' && (!lock || lock.released)) {
      // A browser that refuses (an empty battery, no such feature) lets the screen sleep as always.
      lock = await navigator.wakeLock?.request('screen').catch(() => undefined);
    }
  });

document.addEventListener('visibilitychange', adjust);

export const awake: Awake = {
  async hold(holder) {
    holders.add(holder);
    await adjust();
  },
  async release(holder) {
    holders.delete(holder);
    await adjust();
  },
};
