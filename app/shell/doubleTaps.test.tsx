import { beforeAll, expect, test } from 'vitest';
import { ignoreDoubleTaps } from './doubleTaps.web.ts';

const PAGE = '<button>Below</button>';
const WINDOW = '<div aria-modal="true"><div tabindex="-1">Beside</div><button>Cancel</button></div>';

beforeAll(ignoreDoubleTaps);

const find = (text: string) => [...document.querySelectorAll('button, [tabindex]')].find((e) => e.textContent === text);

/** Whether a tap at this time (ms) reaches the element. */
function tap(text: string, at: number, x = 100): boolean {
  const element = find(text);
  let isPressed = false;
  element?.addEventListener('click', () => (isPressed = true), { once: true });
  const press = new PointerEvent('pointerdown', { bubbles: true, isPrimary: true, clientX: x, clientY: 200 });
  Object.defineProperty(press, 'timeStamp', { value: at });
  element?.dispatchEvent(press);
  element?.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }));
  return isPressed;
}

test.each([
  ['a slow second tap is lost', 'Cancel', 10_000, 10_700, 105, false],
  ['a later one is not', 'Cancel', 20_000, 21_100, 105, true],
  ['nor one at another place', 'Cancel', 30_000, 30_700, 140, true],
  ['nor after a press beside the window, which was in the way', 'Beside', 40_000, 40_500, 100, true],
])('after a tap has closed a window, %s', (_, closes, first, second, x, isPressed) => {
  document.body.innerHTML = PAGE + WINDOW;
  expect(tap(closes, first)).toBe(true);
  document.body.innerHTML = PAGE;
  expect(tap('Below', second, x)).toBe(isPressed);
});

test('a question that closes leaves the window below it open, though both have a "Cancel"', () => {
  document.body.innerHTML = WINDOW;
  expect(tap('Cancel', 50_000)).toBe(true);
  document.body.innerHTML = WINDOW;
  expect([50_200, 50_600, 50_900, 51_050].map((at) => tap('Cancel', at))).toEqual([false, false, false, true]);
});

test('a slow double tap on "Stop" answers one alarm, not also the next one, which has moved there', () => {
  const alarm = (name: string) => `<div role="alert" title="${name}"><button>Stop</button></div>`;
  document.body.innerHTML = alarm('Pills') + alarm('Doctor') + PAGE;
  expect(tap('Stop', 60_000)).toBe(true);
  document.body.firstElementChild?.remove();
  expect([60_200, 60_700, 61_050].map((at) => tap('Stop', at))).toEqual([false, false, true]);
  document.body.firstElementChild?.remove();
  expect(tap('Below', 61_700)).toBe(false);
});
