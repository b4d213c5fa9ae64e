import { expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { VerseOfTheDay } from './VerseOfTheDay.ts';

async function chosen() {
  const day = new VerseOfTheDay();
  const end = day.begin();
  await vi.waitFor(() => expect(day.state.getState().verse !== null || day.state.getState().hasNoPassages).toBe(true));
  end();
  return day.state.getState();
}

test('the verse is a passage of the file; a missing file is reported', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(await chosen()).toMatchObject({ verse: null, hasNoPassages: true });
  await phone.files.makeFolder('/documents/app-data/mormon');
  await phone.files.writeText('/documents/app-data/mormon/book-of-mormon.txt', 'One\nand on\n\nTwo\n\nThree');
  vi.spyOn(Math, 'random').mockReturnValueOnce(0).mockReturnValueOnce(0.99);
  expect([(await chosen()).verse, (await chosen()).verse]).toEqual(['One\nand on', 'Three']);
});

test('the countdown ends with the estimate', () => {
  vi.useFakeTimers();
  const day = new VerseOfTheDay();
  const end = day.begin();
  vi.advanceTimersByTime(3_600_000);
  expect(day.state.getState().loadEstimate).toBe(0);
  end();
  vi.useRealTimers();
});
