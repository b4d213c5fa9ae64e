/*
 * Gives the position from a test command if there is one, otherwise from the browser, or null when
 * that fails or takes too long.
 */
import type { Location } from '../ports/location.ts';
import { testCommands } from './testCommands.ts';

const LONGEST_WAIT_MS = 10_000;

type Position = Awaited<ReturnType<Location['lastKnown']>>;

export const phoneLocation: Location = {
  async lastKnown() {
    const ordered = testCommands.last('location');
    // A command without a position gives null and doesn't ask the browser.
    if (ordered) return ordered[0] ?? null;
    return new Promise<Position>((resolve) => {
      if (!navigator.geolocation) return resolve(null);
      navigator.geolocation.getCurrentPosition(
        ({ coords }) => resolve({ latitude: coords.latitude, longitude: coords.longitude }),
        () => resolve(null),
        { maximumAge: Number.POSITIVE_INFINITY, timeout: LONGEST_WAIT_MS },
      );
    });
  },
};
