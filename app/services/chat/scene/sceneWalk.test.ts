import { expect, onTestFinished, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { engines, prepareWalks, SEEDS, Walk } from '../../../../tests/support/randomWalk.ts';
import { Database } from '../../database/Database.ts';
import { openSceneChat } from '../../roleplay/openSceneChat.ts';
import { SceneChat } from './SceneChat.ts';

vi.mock('../replies/startREPL.ts', () => import('../../../../tests/support/randomWalk.ts'));
await prepareWalks();
const database = await Database.getInstance();

async function writeScene() {
  const none = { image: null, backgroundImage: null, chatBackgroundImage: null, interactivity: null };
  const [inserted] = await database.insertRoleplayScene(
    { ...none, name: 'Inn', description: 'Rain.', participants: null, attachedLorebookIds: null, basicMode: true },
    ['Anna', 'Boris'].map((name) => ({ id: 0, name, description: 'thirsty' })),
  );
  const scene = await database.findRoleplaySceneById(inserted?.insertId ?? 0);
  return openSceneChat(scene ?? expect.fail(), []);
}

test.each(SEEDS)('whatever is pressed in a scene, no word is lost: %i', async (seed) => {
  vi.spyOn(phone.alerts, 'show').mockResolvedValue(1);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const params = await writeScene();
  const show = () => {
    const chat = new SceneChat(params, { onRequest: () => {} });
    void chat.open();
    return chat;
  };
  let chat = show();
  onTestFinished(() => chat.close());
  const look = () => chat.store.getState();
  const walk = new Walk(seed, look);
  const settle = () => walk.settle(() => chat.comeBack());
  await settle();

  const type = () => chat.setInput(walk.write(look().inputText));
  const say = () => void chat.sendMessage();
  const ask = () => void (look().inputText || chat.sendMessage('', 'random'));
  const stop = () => void chat.stopGenerating();
  const back = () => void chat.comeBack();
  const edit = () => {
    const line = walk.pickMessage();
    if (line) void chat.saveMessageEdit(line.key, walk.write(line.message));
  };
  const remove = () => {
    const line = walk.pickMessage();
    if (!line) return;
    walk.forget(line.message);
    void chat.deleteChatMsg(line.key);
  };
  const reopen = async () => {
    await chat.close();
    chat = show();
    await vi.waitFor(() => expect(look().phase === 'loading' && look().engineError === null).toBe(false));
  };
  const { wait } = walk;
  await walk.go(30, [type, type, say, say, ask, ask, stop, edit, remove, back, reopen, wait, wait, wait]);

  await settle();
  const shown = look().entries.map(({ message }) => message);
  await chat.close();
  const stored = (await database.findChatHistoryBySessionId(params.sessionId)).map(({ message }) => message);
  expect(stored.reverse(), walk.report('stored and shown')).toEqual(shown);
  chat = show();
  await settle();
  walk.checkWords();
  await chat.close();
  expect(engines.running).toBe(0);
});
