import { beforeAll, expect, test } from 'vitest';
import { ignoreDoubleTaps } from './doubleTaps.web.ts';

const PAGE = '<button>Below</button>';
const WINDOW = '<div aria-modal="true"><div tabindex="-1">Beside</div><button>Cancel</button></div>';
const REMOVE = '<button data-removes="true">Remove</button>';

beforeAll(ignoreDoubleTaps);

const find = (text: string) => [...document.querySelectorAll('button, [tabindex]')].find((e) => e.textContent === text);

function press(text: string, at: number, x = 100, pointerId = 1): void {
  const event = new PointerEvent('pointerdown', { bubbles: true, isPrimary: true, pointerId, clientX: x });
  Object.defineProperty(event, 'timeStamp', { value: at });
  find(text)?.dispatchEvent(event);
}

/** Whether it reaches the element. */
function click(text: string, pointerId = 1): boolean {
  let isPressed = false;
  find(text)?.addEventListener('click', () => (isPressed = true), { once: true });
  find(text)?.dispatchEvent(new PointerEvent('click', { bubbles: true, detail: 1, pointerId }));
  return isPressed;
}

/** Whether a tap at this time (ms) reaches the element. */
function tap(text: string, at: number, x?: number): boolean {
  press(text, at, x);
  return click(text);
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

test('a double tap removes one item of a list, though the next one gets its element; others count each press', () => {
  document.body.innerHTML = `${REMOVE}<button>Add</button>`;
  expect([70_000, 70_250, 70_700].map((at) => tap('Remove', at))).toEqual([true, false, true]);
  expect([71_200, 71_300, 71_400].map((at) => tap('Add', at))).toEqual([true, true, true]);
});

test.each([
  ['what has opened', 80_000, '<button>Open</button>', '<button>Next</button>'],
  ['the next item', 90_000, REMOVE, REMOVE],
])('the second of two taps that a busy page gets at once is no press on %s', (_, at, before, after) => {
  document.body.innerHTML = before;
  const text = document.body.textContent;
  press(text, at, 100, 2);
  press(text, at + 250, 100, 3);
  expect(click(text, 2)).toBe(true);
  document.body.innerHTML = after;
  expect(click(document.body.textContent, 3)).toBe(false);
});
