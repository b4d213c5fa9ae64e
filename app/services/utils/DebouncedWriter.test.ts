import { expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { PersistentText } from './PersistentText.ts';

test('what could not be stored is stored later, unless it has changed or gone meanwhile', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const texts = ['kept', 'changed', 'left'].map((key) => ({ key, text: new PersistentText(key) }));
  vi.useFakeTimers();
  const set = vi.spyOn(phone.store, 'set').mockRejectedValue(new Error('No space left'));
  const show = vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
  for (const { text } of texts) text.save('first');
  await vi.advanceTimersByTimeAsync(1000);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(set).toHaveBeenCalledTimes(9);
  expect(show.mock.calls).toEqual(texts.map(() => ['Error', 'No space left']));
  set.mockReset().mockResolvedValue(undefined);
  texts[1]?.text.save('second');
  await texts[2]?.text.flush();
  await vi.advanceTimersByTimeAsync(20_000);
  vi.useRealTimers();
  expect(set.mock.calls.toSorted()).toEqual([
    ['changed', 'second'],
    ['kept', 'first'],
    ['left', 'first'],
  ]);
});
