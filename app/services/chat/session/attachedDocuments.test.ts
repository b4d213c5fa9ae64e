import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { newChat, open, requests, say, server } from '../../../../tests/support/chats.ts';
import { standIn } from '../../../../tests/support/standIn.ts';
import { EVENT_REFRESH_CHAT_HISTORY } from '../../../config/channels.ts';
import { PICKED_FILES } from '../../../config/folders.ts';
import { Database } from '../../database/Database.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import { deleteChat } from '../../history/storedChats.ts';
import { ReferenceService } from '../../references/ReferenceService.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import type { ChatScreenParams } from '../ChatScreenParams.ts';
import type { ChatSession } from './ChatSession.ts';

/** What the model gets with this message. Its usual answer would repeat that. */
async function requestFor(session: ChatSession, text: string): Promise<string> {
  server.willAnswer('Yes.');
  await say(session, text);
  return JSON.stringify(server.requests.at(-1)?.body.messages);
}

const EMBEDDINGS = { primeCaches() {}, dispose() {}, getEmbeddingsBge: async () => Array(1024).fill(0.1) };

beforeEach(() => {
  vi.spyOn(UserSettingsService, 'getEnabledApps').mockResolvedValue(['ReferencesAppScreen']);
  standIn({ BgeM3EmbeddingService: { createInstance: async () => EMBEDDINGS as never } });
});

/** As from the list of chats. */
const openAgain = async ({ sessionId }: ChatScreenParams) => open({ ...(await newChat()), sessionId });

async function attachFile(session: ChatSession, name: string, text: string): Promise<void> {
  const uri = `file:///caches/${name}`;
  await phone.files.writeText(`/caches/${name}`, text);
  vi.spyOn(phone.documents, 'pick').mockResolvedValueOnce({ cancelled: false, files: [{ name, uri, size: 1 }] });
  await session.attach((from) => from.selectFileFromLibrary());
}

test('a chat that is opened again knows the documents that were attached to it', async () => {
  const menu = await ReferenceService.addDocumentFromText('menu.txt', 'The soup is made of nettles.');
  const params = await newChat();
  const first = await open(params);
  // Before the chat is stored, and as a part of a message.
  await first.attach((from) => from.attachReference({ id: menu, originalFilename: 'menu.txt' } as never));
  await requestFor(first, 'Hello');
  await attachFile(first, 'paper.txt', 'The comet returns in May.');
  await requestFor(first, 'Read this');
  await first.close();

  const second = await openAgain(params);
  expect(await requestFor(second, 'When does the comet return?')).toContain('The comet returns in May.');
  expect(await requestFor(second, 'What is in the soup?')).toContain('nettles');

  await second.duplicateChatSession();
  await second.close();
  const copy = await open((requests.at(-1) as unknown as { params: ChatScreenParams }).params);
  expect(await requestFor(copy, 'Is the comet bright?')).toContain('The comet returns in May.');
  await copy.close();

  // The model is told of a single document, whatever the user calls it.
  await ReferenceService.deleteReference(menu);
  const third = await openAgain(params);
  expect(await requestFor(third, 'What did you think of it?')).toMatch(
    /reference document \(paper\.txt\).*\[The comet returns in May\.\]/,
  );

  // A document that comes late doesn't bring a deleted chat back.
  await deleteChat(params.sessionId, []);
  await third.attach((from) => from.attachReference({ id: menu, originalFilename: 'menu.txt' } as never));
  expect(await (await Database.getInstance()).findChatHistoryGroupBySessionId(params.sessionId)).toBeNull();
  deviceEvents.emit(EVENT_REFRESH_CHAT_HISTORY, undefined);
  // The chat that begins in its place knows none of them.
  await vi.waitFor(() => expect(requests.at(-1)).toMatchObject({ kind: 'replace', params: { attached: undefined } }));
  await third.close();

  expect(await requestFor(await open(await newChat()), 'Does the comet return?')).not.toContain('in May');
});

test('a document goes with its message, and when that comes back unsent the user may remove it', async () => {
  const params = await newChat();
  const first = await open(params);
  await requestFor(first, 'Hello');
  await attachFile(first, 'diary.txt', 'The key is under the mat.');
  server.willAnswer({ status: 404 });
  await say(first, 'Read this');
  await first.close();

  const second = await openAgain(params);
  expect(second.store.getState().attachedFile?.name).toBe('diary.txt');
  await second.removeFile();
  expect(await requestFor(second, 'Where is the key?')).not.toContain('under the mat');
  await attachFile(second, 'diary.txt', 'The key is under the mat.');
  expect(await requestFor(second, 'Read it after all')).toContain('under the mat');
  await second.close();

  const third = await openAgain(params);
  expect(await requestFor(third, 'Where is the key?')).toContain('under the mat');
  const { entries } = third.store.getState();
  await third.deleteMessage(entries.find(({ message }) => message === 'Read it after all')?.key ?? '');
  await third.close();
  expect(await requestFor(await openAgain(params), 'Where is the key?')).not.toContain('under the mat');
});

test('a deleted document is also gone from what was picked for its message', async () => {
  const session = await open(await newChat());
  await requestFor(session, 'Hello');
  const picked = `${PICKED_FILES}/1/will.txt`;
  await phone.files.makeFolder(`${PICKED_FILES}/1`);
  await phone.files.writeText(picked, 'The house goes to Ann.');
  const files = [{ name: 'will.txt', uri: `file://${picked}`, size: 1 }];
  vi.spyOn(phone.documents, 'pick').mockResolvedValueOnce({ cancelled: false, files });
  await session.attach((from) => from.selectFileFromLibrary());
  expect(await requestFor(session, 'Read this')).toContain('The house goes to Ann.');
  const documents = await (await Database.getInstance()).REFERENCES.getAllReferenceDocs();
  expect(await phone.files.exists(picked)).toBe(true);
  await ReferenceService.deleteReference(
    documents.find(({ originalFilename }) => originalFilename === 'will.txt')?.id ?? 0,
  );
  expect(await phone.files.exists(picked)).toBe(false);
  await session.close();
});

test('an attached document is on show until the user takes it away, and then the model gets nothing of it', async () => {
  const menu = await ReferenceService.addDocumentFromText('menu.txt', 'The soup is made of nettles.');
  const attachMenu = (session: ChatSession) =>
    session.attach((from) => from.attachReference({ id: menu, originalFilename: 'menu.txt' } as never));
  const reloaded = async (session: ChatSession) => {
    await vi.waitFor(() => expect(requests.at(-1)).toMatchObject({ kind: 'replace' }));
    await session.close();
    return open((requests.at(-1) as unknown as { params: ChatScreenParams }).params);
  };
  const titles = (session: ChatSession) => session.store.getState().interimResults.map(({ title }) => title);
  const params = await newChat();
  const first = await open(params);
  await attachMenu(first);
  await first.clearInterimResults();
  const second = await reloaded(first);
  expect(await requestFor(second, 'What is in the soup?')).not.toContain('nettles');
  await attachMenu(second);
  expect(await requestFor(second, 'And now, what is in the soup?')).toContain('nettles');
  await second.close();

  requests.length = 0;
  const third = await openAgain(params);
  expect(titles(third)).toEqual(['menu.txt']);
  const page = { title: 'A page', snippet: '', icon: '' };
  third.store.setState(({ interimResults }) => ({ interimResults: [page, ...interimResults] }));
  await third.clearInterimResults();
  expect(titles(third)).toEqual(['menu.txt']);
  expect(requests).toEqual([]);
  await third.clearInterimResults();
  const fourth = await reloaded(third);
  expect(await requestFor(fourth, 'Is the soup good?')).not.toContain('nettles');
  await fourth.close();
  expect(titles(await openAgain(params))).toEqual([]);
});

test('another reply knows the documents also days later, and no reply knows what was deleted meanwhile', async () => {
  const params = await newChat();
  const first = await open(params);
  const menu = await ReferenceService.addDocumentFromText('menu.txt', 'The soup is made of nettles.');
  await first.attach((from) => from.attachReference({ id: menu, originalFilename: 'menu.txt' } as never));
  await attachFile(first, 'paper.txt', 'The comet returns in May.');
  const asked = await requestFor(first, 'What is this about?');
  const entries = JSON.stringify({ entries: [{ uid: 1, key: ['dragon'], content: 'Dragons sleep.' }] });
  const lore = await ReferenceService.addDocumentFromText('lore.json', entries);
  await first.close();

  const session = await openAgain(params);
  const regenerate = async () => {
    server.willAnswer('Yes.');
    await session.regenerate();
    await vi.waitFor(() => expect(session.store.getState().phase).toBe("user's turn"));
    return JSON.stringify(server.requests.at(-1)?.body.messages);
  };
  expect(await regenerate()).toBe(asked);
  await session.attach((from) => from.attachReference({ id: lore, originalFilename: 'lore.json' } as never));
  expect(await requestFor(session, 'The comet and the dragon?')).toContain('Dragons sleep.');

  const { REFERENCES } = await Database.getInstance();
  for (const { id } of await REFERENCES.getAllReferenceDocs()) await ReferenceService.deleteReference(id);
  for (const request of [await regenerate(), await requestFor(session, 'And the dragon and the comet?')]) {
    expect(request).not.toMatch(/in May|Dragons sleep/);
  }
  expect(JSON.stringify(session.store.getState().entries)).not.toMatch(/in May|Dragons sleep/);
});
