/*
 * Adds the page's frame rate to the device's usage updates. While the monitor is started, a loop
 * of animation frames counts, and each update turns the count into a rate and begins a new one.
 */
import type { Monitor } from '../ports/monitor.ts';
import { connection } from './connection.ts';
import { overridePort } from './overridePort.ts';

/** The device measures the models' processes; the page adds its frame rate. */
export function createMonitor(device: Monitor): Monitor {
  let starters = 0;
  let uiFps = 0;
  let frames = 0;
  let since = 0;
  let nextFrame = 0;
  const count = () => {
    frames++;
    nextFrame = requestAnimationFrame(count);
  };
  device.on('update', () => {
    const now = performance.now();
    // For example, 31 frames in 500 ms give 62.
    uiFps = Math.round((frames * 1000) / (now - since));
    frames = 0;
    since = now;
  });
  // After a restart the device has to be told again.
  connection.on('change', (state) => {
    if (state === 'connected' && starters) device.start();
  });

  return overridePort(device, {
    on: (event, listener) => device.on(event, (usage, origin) => listener({ ...usage, uiFps }, origin)),
    async start(options) {
      // Starts are counted, so that several users share one loop and the last `stop` ends it.
      if (starters++) return;
      frames = 0;
      since = performance.now();
      nextFrame = requestAnimationFrame(count);
      await device.start(options);
    },
    async stop() {
      if (!starters || --starters) return;
      cancelAnimationFrame(nextFrame);
      await device.stop();
    },
  } satisfies Monitor);
}
