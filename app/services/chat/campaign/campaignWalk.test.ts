import { expect, onTestFinished, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { engines, prepareWalks, SEEDS, Walk } from '../../../../tests/support/randomWalk.ts';
import { CampaignChat } from './CampaignChat.ts';
import { USER } from './seenBy.ts';

vi.mock('../replies/startREPL.ts', () => import('../../../../tests/support/randomWalk.ts'));
await prepareWalks();

const PLAYERS = ['Ann', 'Bob', 'Eve'].map((name) => ({ name, description: 'brave' }));
const CAVE = { id: 'cave', name: 'Cave', description: '', firstMessage: 'A cave.', dmInstructions: '' };

test.each(SEEDS)('whatever is pressed in a campaign, no word is lost: %i', async (seed) => {
  vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const chat = new CampaignChat({ ...CAVE, players: PLAYERS.slice(0, 1 + (seed % 3)) }, { onRequest: () => {} });
  onTestFinished(() => chat.close());
  const look = () => chat.store.getState();
  const walk = new Walk(seed, look);
  void chat.open();
  await walk.settle();

  const type = () => chat.setInput(walk.write(look().inputText));
  const say = () => void chat.sendMessage();
  const stop = () => void (["user's turn", 'stopping'].includes(look().phase) || chat.stopGenerating());
  const back = () => void chat.comeBack();
  const { wait } = walk;
  await walk.go(30, [type, say, say, stop, back, wait, wait, wait]);

  await walk.settle();
  walk.checkWords();
  expect(look().speakerId, walk.report('speaker')).toBe(USER);
  await chat.close();
  expect(engines.running).toBe(0);
});
