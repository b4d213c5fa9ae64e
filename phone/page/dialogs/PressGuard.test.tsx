import { act, cleanup, fireEvent, render } from '@testing-library/react';
import { Modal } from 'react-native';
import { afterEach, expect, test } from 'vitest';
import { IsAlert } from './PressGuard.tsx';

afterEach(cleanup);

const wait = (ms: number) => act(() => new Promise((resolve) => setTimeout(resolve, ms)));

/** Opens a window by a press at this place. */
function open(isAlert: boolean, press: () => void) {
  press();
  const shown = render(
    <IsAlert value={isAlert}>
      <Modal>
        <button type="button" />
      </Modal>
    </IsAlert>,
  );
  return shown.getByRole('button');
}
const tap = () => fireEvent.pointerDown(document.body, { clientX: 100, clientY: 200 });
const covers = () =>
  [...document.querySelectorAll<HTMLElement>('[aria-hidden]')].map(({ style }) => style.left || 'everything');
/** Whether the browser makes a click of it. */
const takes = (element: Element, key: string) => fireEvent.keyDown(element, { key });

test('a menu takes presses at once, except where the first one was, and the same key again', async () => {
  const item = open(false, tap);
  expect(covers()).toEqual(['76px']);
  expect(takes(item, 'Enter')).toBe(false);
  takes(item, 'ArrowDown');
  expect(takes(item, 'Enter')).toBe(true);
  await wait(700);
  expect(covers()).toEqual(['76px']);
  await wait(400);
  expect(covers()).toEqual([]);
});

test('an alert ignores everything at first, and a slow double click for a second', async () => {
  open(true, tap);
  expect(covers()).toEqual(['everything', '76px']);
  await wait(700);
  expect(covers()).toEqual(['76px']);
  await wait(400);
  expect(covers()).toEqual([]);
});
