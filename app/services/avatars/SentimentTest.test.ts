/*
 * Runs the emotion test of a user's text with a small model written to the phone's files. The
 * steps build on each other: the successful run supplies the scores that the failing run must
 * leave in place.
 */
import { expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { emotionModel } from '../../../tests/support/emotionModel.ts';
import { APP_DATA_PATH } from '../../config/folders.ts';
import { SENTIMENT_LABELS } from '../../models/sentiments.ts';
import { SentimentTest, shownSentiments } from './SentimentTest.ts';

const DATA = `${APP_DATA_PATH}/characterexpressions`;

test('only one text is tested at a time; an error is shown, and the last result stays', async () => {
  const alerts = vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
  await phone.files.makeFolder(DATA);
  const joy = SENTIMENT_LABELS.indexOf('joy');
  for (const [name, content] of Object.entries(emotionModel({ happy: joy }))) {
    await phone.files.writeBytes(`${DATA}/${name}`, Buffer.from(content));
  }
  const tokenize = vi.spyOn(phone.Tokenizers, 'tokenizeRoberta');
  const screen = new SentimentTest();
  // The text is still empty, so this returns before it asks for a classifier.
  await screen.testSentiment();
  expect(tokenize).not.toHaveBeenCalled();

  screen.setText('So happy');
  // The first call sets `busy` before its first `await`, so the second one finds it set and
  // returns.
  await Promise.all([screen.testSentiment(), screen.testSentiment()]);
  expect(tokenize).toHaveBeenCalledOnce();
  const { scores, busy } = screen.state.getState();
  expect(busy).toBe(false);
  expect(scores && shownSentiments(scores).map(([label]) => label)).toEqual(['joy']);

  // The text is still set, so the next run gets as far as the absent file.
  await phone.files.delete(`${DATA}/tokenizer.json`);
  await screen.testSentiment();
  expect(alerts).toHaveBeenCalledExactlyOnceWith('Error', 'tokenizer.json does not exist');
  expect(screen.state.getState()).toMatchObject({ scores, busy: false });
});
