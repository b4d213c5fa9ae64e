/*
 * Checks that a chat started from selected documents keeps its expert prompt when it is opened
 * again by its session id, even after one of the documents was deleted. Two of three stored
 * documents are selected and the third is attached later. The prompts are read from the requests
 * that reached the test server.
 */
import { expect, test, vi } from 'vitest';
import { newChat, open, say, server } from '../../../../tests/support/chats.ts';
import { standIn } from '../../../../tests/support/standIn.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { ReferenceService } from '../ReferenceService.ts';
import { ReferenceLibrary } from './ReferenceLibrary.ts';

const EXPERT = /subject matter expert/;
/**
 * Looks at the latest request, so it has to be called after the `say` it is about.
 */
const systemText = () => server.requests.at(-1)?.body.messages[0].content as string;

test('a chat about documents is one when it is opened again, with those that are still there', async () => {
  vi.spyOn(UserSettingsService, 'getEnabledApps').mockResolvedValue(['ReferencesAppScreen']);
  standIn({
    BgeM3EmbeddingService: { createInstance: async () => ({ primeCaches() {}, dispose() {} }) as never },
  });
  const [, cake, later] = await Promise.all(
    ['Tea at five.', 'Cake at six.', 'Bed at ten.'].map((text) => ReferenceService.addDocumentFromText(text, text)),
  );
  const library = new ReferenceLibrary();
  await library.init();
  for (const document of library.state.getState().documents ?? []) {
    // Leaves out the third document, which joins by attachment instead.
    if (document.id !== later) library.selectReference(document);
  }
  const params = await library.startChat();
  const chat = await open(params);
  await chat.attach((from) => from.attachReference({ id: later, originalFilename: 'Bed' } as never));
  await say(chat, 'Hello');
  expect(systemText()).toMatch(EXPERT);
  await chat.close();
  await ReferenceService.deleteReference(cake ?? 0);

  // Opened from the list of chats.
  const again = await open({ ...(await newChat()), sessionId: params.sessionId });
  await say(again, 'Hello again');
  expect(systemText()).toMatch(EXPERT);
  // The bracket that closes right after the tea text shows that neither the deleted cake nor the
  // attached bed text shares it.
  expect(systemText()).toMatch(/overall summary:\n\[Tea at five\.\]/);

  const other = await open(await newChat());
  await say(other, 'Hello');
  expect(systemText()).not.toMatch(EXPERT);
});
