import { expect, test } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { Database } from '../../database/Database.ts';
import { DRAFTS_MOVED, moveSharedDrafts } from './moveSharedDrafts.ts';

const NONE = { displayPrompt: null, overrideGreeting: null, overrideScene: null, metaData: null };

test('drafts of an earlier version go to the latest chat, once', async () => {
  const database = await Database.getInstance();
  const chats = [
    { sessionId: 'old', characterId: 'kip', roleplayId: null },
    { sessionId: 'new', characterId: 'kip', roleplayId: null },
    { sessionId: 'scene', characterId: null, roleplayId: 7 },
    { sessionId: 'written', characterId: 'veyra', roleplayId: null },
  ];
  for (const [timestamp, chat] of chats.entries()) {
    await database.insertOrUpdateChatHistoryGroup({ ...chat, ...NONE, name: '', created: 0 });
    await database.replaceChatHistory(chat.sessionId, [{ timestamp, characterId: 'user', message: 'Hi' }]);
  }
  const drafts = {
    unsent_msg_kip: 'Half a thought',
    unsent_img_kip: 'file:///documents/user-chat-images/a.png',
    unsent_msg_roleplay_7: 'Make it two',
    unsent_msg_veyra: 'For a new chat',
    unsent_msg_written: 'Its own',
    unsent_msg_davuz: 'No chat yet',
  };
  await phone.store.setMany(drafts);
  await moveSharedDrafts();
  const keys = [...Object.keys(drafts), 'unsent_msg_old', 'unsent_msg_new', 'unsent_img_new', 'unsent_msg_scene'];
  const expected = {
    unsent_msg_new: 'Half a thought',
    unsent_img_new: 'file:///documents/user-chat-images/a.png',
    unsent_msg_scene: 'Make it two',
    unsent_msg_veyra: 'For a new chat',
    unsent_msg_written: 'Its own',
    unsent_msg_davuz: 'No chat yet',
  };
  const read = async () => Object.entries(await phone.store.getMany(keys)).filter(([, text]) => text !== null);
  expect(Object.fromEntries(await read())).toEqual(expected);

  // A draft for a new chat stays.
  await phone.store.set('unsent_msg_kip', 'Later');
  await moveSharedDrafts();
  expect(await phone.store.get('unsent_msg_kip')).toBe('Later');
  expect(await phone.store.get(DRAFTS_MOVED)).toBe('true');
});
