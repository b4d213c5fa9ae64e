import { beforeAll, expect, test, vi } from 'vitest';
import { restoreLostFocus } from './restoreFocus.web.ts';

const BUTTON = '<button>Add</button>';

beforeAll(restoreLostFocus);

test('who writes on while a field is built anew presses nothing, and is in the field again', async () => {
  document.body.innerHTML = `<main>${BUTTON}<p><textarea></textarea></p></main>`;
  const place = document.querySelector('p') as HTMLElement;
  const button = document.querySelector('button') as HTMLElement;
  place.querySelector('textarea')?.focus();
  place.innerHTML = '';
  await vi.waitFor(() => expect(document.activeElement).toBe(button));
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 1000);
  const press = (key: string) =>
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  expect([press('a'), press(' ')]).toEqual([true, false]);
  place.innerHTML = '<textarea></textarea>';
  await vi.waitFor(() => expect(document.activeElement?.tagName).toBe('TEXTAREA'));
  expect(press(' ')).toBe(true);
});
