import { expect, test, vi } from 'vitest';
import { listenToDrags } from './dragGestures.web.ts';
import { dragWithMouse } from './mouseDrag.web.ts';

function send(element: HTMLElement, type: string, buttons: number, clientX: number): void {
  element.dispatchEvent(
    new PointerEvent(type, { bubbles: true, pointerType: 'mouse', isPrimary: true, buttons, clientX }),
  );
}

test('a list follows the mouse only while the button is pressed', () => {
  const list = document.createElement('div');
  Object.defineProperties(list, { scrollWidth: { value: 900 }, clientWidth: { value: 300 } });
  list.setPointerCapture = () => {};
  const stop = dragWithMouse(list);
  send(list, 'pointerdown', 1, 200);
  send(list, 'pointermove', 1, 150);
  expect(list.scrollLeft).toBe(50);
  send(list, 'pointerup', 0, 150);

  const scrolled = list.scrollLeft;
  send(list, 'pointerdown', 1, 200);
  // Released outside the list, which then gets no event.
  send(list, 'pointermove', 0, 100);
  send(list, 'pointermove', 1, 50);
  expect(list.scrollLeft).toBe(scrolled);
  stop();
});

test('an item of a grid is dragged only while the button is pressed', () => {
  const grid = document.createElement('div');
  grid.innerHTML = '<div data-drag="0"></div>';
  grid.setPointerCapture = () => {};
  const onStart = vi.fn();
  const stop = listenToDrags(grid, { onStart, onMove: () => {}, onEnd: () => {} });
  const item = grid.firstElementChild as HTMLElement;
  send(item, 'pointerdown', 1, 0);
  send(item, 'pointermove', 0, 50);
  send(item, 'pointermove', 1, 100);
  expect(onStart).not.toHaveBeenCalled();
  send(item, 'pointerdown', 1, 0);
  send(item, 'pointermove', 1, 50);
  expect(onStart).toHaveBeenCalledExactlyOnceWith(0);
  stop();
});
