/*
 * Imitates the screen's brightness with a black cover over the page, made at the first change.
 * Values are limited to 0 to 1, and 0.5 gives an opacity of 0.45. The cover lets touches through.
 */
import type { Screen } from '../ports/screen.ts';

/** The cover's opacity at brightness 0. The screen must stay readable. */
const DARKEST = 0.9;

let brightness = 1;
let cover: HTMLElement | undefined;

export const screen: Screen = {
  getBrightness: async () => brightness,
  async setBrightness(value) {
    brightness = Math.min(Math.max(value, 0), 1);
    cover ??= document.body.appendChild(document.createElement('div'));
    cover.style.cssText = 'position:fixed;inset:0;z-index:100000;background:#000;pointer-events:none';
    cover.style.opacity = String((1 - brightness) * DARKEST);
  },
};
