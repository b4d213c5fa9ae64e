/*
 * Drives the chat screen of a running app in a real browser, while a local server plays the model,
 * and checks what the user sees, what is stored and what the model is sent. All tests share one
 * app, one page and one server, so chats of earlier tests may still be listed and each test opens
 * its own. The usual path is openChat, say, hearAll: the page reloads, a text is sent, and the
 * reply counts as finished once its actions exist. Where a test scripts no answer, it expects the
 * server to echo the text as "You said: …".
 */
import type { Locator } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { DEFAULT_INFERENCE_SETTINGS } from '../app/models/User.ts';
import { RunningApp } from './support/app.ts';
import { connectClient } from './support/client.ts';
import { OpenAiServer } from './support/openAiServer.ts';
import { tapTwice } from './support/tapTwice.ts';

let app: RunningApp;
let server: OpenAiServer;

beforeAll(async () => {
  server = await OpenAiServer.start();
  // No page yet: the engine and the start screen have to be in the store before the page loads for
  // the first time.
  app = await RunningApp.withoutPage();
  // The defaults are spread first, so that the three fields after them win.
  const engine = { ...DEFAULT_INFERENCE_SETTINGS, type: 'openai', modelPath: server.chatEndpoint, apiModel: 'test' };
  const client = await connect();
  await client.call('store.set', 'inference-settings', JSON.stringify(engine));
  // openChat depends on this: after its reload it looks for the button of a chat at once, without
  // navigating to the list.
  await client.call('store.set', 'start-screen', 'history');
  client.close();
  await app.openPage();
});

afterAll(async () => {
  await app.close();
  await server.close();
});

beforeEach(() => server.reset());

/**
 * The address carries both arguments: port 8080 and hash "#abc" become connectClient(8080, 'abc').
 * Each call opens a connection of its own, which the caller has to close.
 */
const connect = () => {
  const { port, hash } = new URL(app.address);
  return connectClient(Number(port), hash.slice(1));
};

/**
 * Anchored at both ends, because the button of an existing chat has a longer name that can begin
 * with the same word.
 */
const NEW_CHAT = /^Veyra$/;
const field = () => app.page.getByPlaceholder('Type your message here');
const messages = () => app.page.getByRole('log');
/**
 * Without exact, a name matches as a part and in any case: "Send" would also find "Edit and send
 * again".
 */
const button = (name: string) => app.page.getByRole('button', { name, exact: true });

/**
 * For the tests that fill the database from inside the page before they open a chat: veyraPhone
 * can be used only once the page has loaded.
 */
const isStarted = () => app.page.getByRole('button', { name: NEW_CHAT }).first().waitFor();

/** Opens a new chat, or an existing one by its latest text, from the list of chats. */
async function openChat(name: RegExp): Promise<void> {
  // Leaves whatever screen or dialog the previous step had open, and lets the list show rows that
  // a test has just written to the database.
  await app.page.reload();
  await app.page.getByRole('button', { name }).first().click();
  await field().waitFor();
}

/**
 * Returns right after the click. Whether the message arrived or failed is for the caller to await.
 */
async function say(text: string): Promise<void> {
  await field().fill(text);
  await button('Send').click();
}

/** Of the newest version of the newest reply. It exists when the reply is complete. */
const actions = () => app.page.locator('[aria-label="Copy message"] + [aria-label^="Message actions"]').first();

/**
 * The text alone isn't enough: it can already be there while the reply is still being received.
 * The actions come last, so both are awaited.
 */
async function hearAll(text: string): Promise<void> {
  await messages().getByText(text, { exact: true }).waitFor();
  await actions().waitFor();
}

/**
 * Counts at this moment, without waiting, so something else has to be awaited before. With a
 * string the whole text of an element must match: "Hello" doesn't count "You said: Hello". For a
 * pattern, exact has no effect.
 */
const count = (text: string | RegExp) => messages().getByText(text, { exact: true }).count();

/** Drags with a finger in several steps. */
async function swipe(from: [x: number, y: number], by: number): Promise<void> {
  // Raw touch events go through the DevTools protocol, which ties this helper to Chromium.
  const finger = await app.page.context().newCDPSession(app.page);
  const [x, y] = from;
  // A touchEnd lists no points, since no finger is left on the screen. The height never changes,
  // so the movement is purely horizontal.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', moved = 0) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: type === 'touchEnd' ? [] : [{ x: x + moved, y }] });
  await touch('touchStart');
  // With by = -220 the finger is at -22, -44 and so on up to -220, relative to its start.
  for (let step = 1; step <= 10; step++) await touch('touchMove', (by * step) / 10);
  await touch('touchEnd');
  await finger.detach();
}

it('a message that could not be sent is in the message field when the chat is opened again', async () => {
  await openChat(NEW_CHAT);
  // The browser's history keeps the title, and must not tell with whom the user writes.
  await expect.poll(() => app.page.title()).toBe('Chat – Veyra');
  server.willAnswer({ status: 404 });
  await say('Are you there?');
  await app.page.getByText('Error sending message').waitFor();
  await button('OK').click();
  // Right after the failure the text stays in the chat with its mark and the field is empty. Only
  // opening the chat again moves it into the field, which is why it is then found 0 times among
  // the messages.
  expect(await count('Not sent')).toBe(1);
  await expect.poll(() => field().isEditable()).toBe(true);
  expect(await field().inputValue()).toBe('');
  await openChat(/Are you there\?/);
  await expect.poll(() => field().inputValue()).toBe('Are you there?');
  expect(await count('Are you there?')).toBe(0);
  await field().fill('');
  // Otherwise the next chat would still open with the text.
  const client = await connect();
  // Polled, since the store may follow the field with a delay. Null means that the entry is gone,
  // not merely empty.
  await expect.poll(() => client.call('store.get', 'unsent_msg_veyra')).toBeNull();
  client.close();
});

it('a message that could not be sent can be taken back and sent again', async () => {
  await openChat(NEW_CHAT);
  server.willAnswer({ status: 500 });
  await say('Once more');
  await button('OK').click();
  await button('Edit and send again').click();
  await expect.poll(() => field().inputValue()).toBe('Once more');
  await button('Send').click();
  await hearAll('You said: Once more');
  // The failed message must not remain beside the one sent again. The echo isn't counted, as its
  // text is longer.
  expect(await count('Once more')).toBe(1);
});

it("a double tap doesn't press a new element, and an unsaved edit is restored", async () => {
  const { page } = app;
  await openChat(NEW_CHAT);
  await say('Hello');
  await hearAll('You said: Hello');
  // The way of pressing is a parameter, because the same menu item gets a double tap first and
  // single taps later.
  const edit = async (press: (item: Locator) => Promise<void>) => {
    await actions().click();
    await press(page.getByRole('menuitem', { name: 'Edit' }));
  };
  const editor = page.getByRole('textbox', { name: 'Edit Message' });
  await edit(tapTwice);
  await editor.waitFor();
  // Leaves time for anything the second tap might have set off. If it had closed the editor, the
  // typing below would go nowhere.
  await page.waitForTimeout(500);
  await page.keyboard.press('End');
  await page.keyboard.type(' to you');
  // Going back closes the editor without a decision, so the text is kept as a draft. Cancel,
  // further down, drops the draft, and the third opening shows the stored text again.
  await page.goBack();
  await editor.waitFor({ state: 'detached' });
  await edit((item) => item.tap());
  await expect.poll(() => editor.inputValue()).toBe('You said: Hello to you');
  await button('Cancel').click();
  await editor.waitFor({ state: 'detached' });
  await edit((item) => item.tap());
  await expect.poll(() => editor.inputValue()).toBe('You said: Hello');
  await page.keyboard.press('Escape');
});

it('reasoning, answer and status of a reply are separate', async () => {
  await openChat(NEW_CHAT);
  server.willAnswer('<think>plan</think>Done<status>{"mood":"happy","hp":10}</status>');
  await say('Hello');
  // Passes only if the tags and their contents are kept out of the answer, since the text has to
  // match as a whole.
  await hearAll('Done');
  expect(await count('plan')).toBe(0);
  await messages().getByText('Show reasoning').click();
  // The text is compared together with its count, so that a failure names it: ['hp', 0] instead of
  // ['hp', 1].
  for (const text of ['plan', 'Status Update', 'mood', 'happy', 'hp', '10'])
    expect([text, await count(text)]).toEqual([text, 1]);
});

it('a short chat is above the message field, and the start of an unfolded section is visible', async () => {
  await openChat(NEW_CHAT);
  // The reasoning has 500 × 11 = 5,500 characters, so unfolding it adds far more height than the
  // answer has.
  server.willAnswer({ reasoning: ['A thought. '.repeat(500)], pieces: ['Brief'] });
  await say('Why?');
  await hearAll('Brief');
  // A text without a box yields 0, which fails both comparisons below instead of passing by
  // accident.
  const top = async (text: string) => (await messages().getByText(text).boundingBox())?.y ?? 0;
  expect(await top('Why?')).toBeGreaterThan(500);
  await messages().getByText('Show reasoning').click();
  const header = await app.page.getByRole('heading', { name: 'Veyra' }).boundingBox();
  // The first words must be below the heading: if that starts at 10 and is 40 high, they have to
  // be lower than 50.
  await expect.poll(() => top('A thought.')).toBeGreaterThan((header?.y ?? 0) + (header?.height ?? 0));
});

it('menus, dialogs and selection can be used with the keyboard alone', async () => {
  const { page } = app;
  await openChat(NEW_CHAT);
  await say('Hello');
  await hearAll('You said: Hello');
  const press = async (name: string, role: 'button' | 'menuitem' = 'button') => {
    const control = page.getByRole(role, { name, exact: true });
    await control.waitFor();
    // New windows ignore the key that has opened them for a moment.
    await page.waitForTimeout(550);
    await control.press('Enter');
  };
  // Polled, because focus moves only after a window has opened or closed. A plain string may also
  // be just a part of the label.
  const hasFocus = (name: string | RegExp) =>
    expect.poll(() => page.evaluate(() => document.activeElement?.ariaLabel)).toMatch(name);
  await press('Chat actions');
  await press('Add Instruction');
  await hasFocus('Add Instruction');
  await page.keyboard.type('Be brief');
  await page.keyboard.press('Escape');
  // Closing a window has to give the focus back to the button that opened it; otherwise a keyboard
  // user would start again from the top of the page.
  await hasFocus('Chat actions');
  await button('Add Instruction: Be brief').waitFor();
  // Also for messages without a visible one.
  await messages().getByRole('button', { name: 'Message actions' }).first().focus();
  await page.keyboard.press('Enter');
  await press('Edit', 'menuitem');
  await hasFocus('Edit Message');
  await page.keyboard.press('Escape');
  await hasFocus(/^Message actions, Me/);
  await press('Menu');
  await press('Select Multiple Messages', 'menuitem');
  await hasFocus('Menu');
  await messages().getByRole('checkbox', { name: 'Me: Hello' }).press('Space');
  await messages().getByRole('checkbox', { checked: true }).waitFor();
  await page.keyboard.press('Escape');
  // Escape ends the selection, so the checkboxes disappear, while the messages themselves must
  // survive.
  await expect.poll(() => messages().getByRole('checkbox').count()).toBe(0);
  expect(await count('You said: Hello')).toBe(1);
});

it('the version to which the user has swiped is used', async () => {
  await openChat(NEW_CHAT);
  // Used up in this order: the first reply, two regenerations, one regeneration that fails, and
  // the reply to the last message.
  server.willAnswer('First', 'Second', 'Third', { status: 500 }, 'Fine');
  await say('A version, please');
  await hearAll('First');
  for (const version of ['Second', 'Third']) {
    await actions().click();
    await app.page.getByRole('menuitem', { name: 'Regen' }).click();
    await hearAll(version);
  }
  // The newest version has number 1: 1/3 is "Third", 2/3 is "Second" and 3/3 is "First". Two
  // swipes to the left therefore lead to the oldest.
  for (const version of ['2/3', '3/3']) {
    // Turns a timeout into false, so that the loop can swipe again instead of failing the test.
    const comes = () =>
      messages()
        .getByText(version)
        .waitFor({ timeout: 3000 })
        .then(
          () => true,
          () => false,
        );
    // A busy page may miss the touch.
    do {
      // The finger starts to the right of the version counter and 30 pixels above it, which is on
      // the reply itself.
      const { x = 0, y = 0 } = (await messages().getByText('/3').boundingBox()) ?? {};
      await swipe([x + 250, y - 30], -220);
    } while (!(await comes()));
  }
  for (const [arrow, version] of [
    ['Newer version', '1/3'],
    ['Older version', '3/3'],
  ] as const) {
    // A double click takes two steps: from 3/3 to 1/3, and then back to 3/3.
    await button(arrow).dblclick();
    await messages().getByText(version).waitFor();
  }
  // No other version comes: the chosen one stays.
  await app.page
    .getByRole('button', { name: /^Message actions/ })
    .last()
    .click();
  await app.page.getByRole('menuitem', { name: 'Regen' }).click();
  await button('OK').click();
  await messages().getByText('3/3').waitFor();
  await say('That one');
  await hearAll('Fine');
  // Only the last three messages are compared, as others may precede them. "First" in the middle
  // shows that the model gets the chosen version and not the newest.
  const texts = server.requests.at(-1)?.body.messages.map(({ content }: { content: string }) => content);
  expect(texts.slice(-3)).toEqual(['A version, please', 'First', 'That one']);
  await openChat(/Fine/);
  await hearAll('Fine');
  // Once the chat has gone on and is opened again, only the chosen version is left. map also
  // passes an index, which count ignores.
  expect(await Promise.all(['First', 'Second', 'Third'].map(count))).toEqual([1, 0, 0]);
});

it('the visible text stays in place while the reply grows', async () => {
  const { page } = app;
  await openChat(NEW_CHAT);
  // 400 pieces with pauses of 10 ms take at least about 4 seconds, so the reply is still growing
  // during the waits below.
  const lines = Array.from({ length: 400 }, (_, index) => `Line ${index}.\n\n`);
  server.willAnswer({ pieces: lines, pauseMs: 10 });
  await say('Everything, please');
  await messages().getByText('Line 60.').waitFor();
  // The wheel scrolls what is under the pointer, so the pointer has to be over the messages first.
  await page.mouse.move(200, 400);
  await page.mouse.wheel(0, -900);
  await page.waitForTimeout(300);
  const top = async () => (await messages().getByText('Line 30.').boundingBox())?.y;
  const [place, length] = [await top(), (await messages().innerText()).length];
  await page.waitForTimeout(700);
  // Proves that the reply really grew in the meantime. Without this, an unchanged position would
  // say nothing.
  expect((await messages().innerText()).length).toBeGreaterThan(length + 200);
  expect(await top()).toBe(place);
  await button('Stop').click();
  await actions().waitFor();
  // Stopping replaces the growing reply with a finished one that has actions, and this must not
  // shift the text either.
  expect(await top()).toBe(place);
});

it('a long greeting is shown from its start, with the message below', async () => {
  await isStarted();
  await app.page.evaluate(async () => {
    const lines = Array.from({ length: 60 }, (_, index) => `Greeting ${index}.`);
    const data = { name: 'Narrator', description: 'Tells.', first_mes: lines.join('\n\n') };
    const { database } = veyraPhone;
    const sql = 'INSERT INTO UserCharacterV2 (TavernCharacterCard) VALUES (?)';
    const [made] = await database.execute(sql, [JSON.stringify({ spec: 'chara_card_v2', data })]);
    // The recent characters above the list include this one.
    const who = `custom-${made?.insertId}`;
    // The same value, such as "custom-7", serves as session and as character, so the message below
    // belongs to this chat.
    const group =
      "INSERT INTO ChatHistoryGroup (SessionId, Name, ChatType, CharacterId, Created) VALUES (?, 'Before', 0, ?, 1)";
    await database.execute(group, [who, who]);
    const message =
      "INSERT INTO ChatHistory (SessionId, Timestamp, Message, CharacterId, NonLocal) VALUES (?, ?, 'Bye', ?, 0)";
    await database.execute(message, [who, Date.now(), who]);
  });
  await openChat(/^Narrator$/);
  // Both edges of the line have to be inside the window; a line that is cut off doesn't count.
  const isInView = (text: string) =>
    messages()
      .getByText(text, { exact: true })
      .evaluate((line) => {
        const { top, bottom } = line.getBoundingClientRect();
        return top > 0 && bottom < innerHeight;
      });
  await expect.poll(() => isInView('Greeting 0.')).toBe(true);
  await say('Go on');
  await hearAll('You said: Go on');
  expect([await isInView('Greeting 0.'), await isInView('You said: Go on')]).toEqual([false, true]);
});

it('PageUp skips none of 1,000 lines, and an edited one stays where it is', async () => {
  const { page } = app;
  await isStarted();
  await page.evaluate(async () => {
    const now = Date.now();
    await veyraPhone.database.execute(
      "INSERT INTO ChatHistoryGroup (SessionId, Name, ChatType, CharacterId, Created) VALUES ('long', 'Long', 0, 'veyra', ?)",
      [now],
    );
    await veyraPhone.database.execute(
      `INSERT INTO ChatHistory (SessionId, Timestamp, Message, CharacterId, NonLocal)
       WITH RECURSIVE Numbers(N) AS (SELECT 1 UNION ALL SELECT N + 1 FROM Numbers WHERE N < 1000)
       SELECT 'long', ? + N, 'Line ' || N, CASE N % 2 WHEN 1 THEN 'user' ELSE 'veyra' END, 0 FROM Numbers`,
      [now - 1000],
    );
  });
  await openChat(/Line 1000/);
  const inView = () =>
    messages().evaluate((log) => {
      const { top, bottom } = log.getBoundingClientRect();
      const lines = [...log.querySelectorAll('*')].filter((element) => /^Line \d+$/.test(element.textContent ?? ''));
      const seen = lines.filter((line) => {
        const place = line.getBoundingClientRect();
        return place.top > top && place.bottom < bottom;
      });
      return seen.map((line) => Number(line.textContent?.slice(5)));
    });
  await expect.poll(inView).toContain(1000);
  // The rest is drawn after the first lines. A movement that begins at that moment may jump.
  await messages().getByText('Line 971', { exact: true }).waitFor({ state: 'attached' });
  await messages().focus();
  // Goes up page by page until a line no later than 930 is visible.
  for (let oldest = Math.min(...(await inView())); oldest > 930; oldest = Math.min(...(await inView()))) {
    await page.keyboard.press('PageUp');
    await expect.poll(async () => Math.min(...(await inView()))).toBeLessThan(oldest);
    // It moves with an animation.
    await page.waitForTimeout(400);
    // If 985 was the oldest visible line, 984 has to be visible now. Otherwise the jump was longer
    // than a page and a line was skipped.
    expect(await inView()).toContain(oldest - 1);
  }

  const line = messages().getByText(`Line ${(await inView()).at(-1)}`, { exact: true });
  const place = await line.boundingBox();
  // On the ancestor axis [1] is the nearest match, so this is the smallest element that holds both
  // the line and its own actions.
  const row = line.locator('xpath=ancestor::*[.//*[starts-with(@aria-label, "Message actions")]][1]');
  await row.getByRole('button', { name: /^Message actions/ }).press('Enter');
  await page.getByRole('menuitem', { name: 'Edit' }).click();
  await page.getByRole('textbox', { name: 'Edit Message' }).fill('Mended');
  await button('Save').click();
  await messages().getByText('Mended').waitFor();
  // The chat reloads for the model.
  await page.waitForTimeout(1500);
  expect((await messages().getByText('Mended').boundingBox())?.y).toBe(place?.y);
  await say('Go on');
  await hearAll('You said: Go on');
  // The new text must reach the model too, not only the screen.
  expect(JSON.stringify(server.requests.at(-1)?.body.messages)).toContain('Mended');
});

it('message and partial reply are stored once after the device was killed', async () => {
  await openChat(NEW_CHAT);
  // 100 words at 50 ms each take about 5 seconds, so at word50 the device is killed in the middle
  // of the reply.
  server.willAnswer({ pieces: Array.from({ length: 100 }, (_, index) => `word${index} `), pauseMs: 50 });
  await say('A long story');
  await messages().getByText('word50').waitFor();
  await app.killDevice();
  await app.startDevice();
  await openChat(/word0 word1/);
  await messages().getByText('word0').waitFor();
  expect([await count('A long story'), await count(/word0/)]).toEqual([1, 1]);
  // word50 was visible, but only word25 is demanded: the last words before the kill may be lost.
  expect(await messages().getByText('word0').textContent()).toContain('word25');
  // The message counts as sent, so it must not come back into the field as an unsent one does.
  expect(await field().inputValue()).toBe('');
});

it('an open menu closes when another screen is opened from outside', async () => {
  await openChat(NEW_CHAT);
  await button('Menu').click();
  await app.page.getByRole('dialog').waitFor();
  await app.control('openRoute', 'SettingsScreen');
  await app.page.getByTestId('SettingsScreen').waitFor();
  await expect.poll(() => app.page.getByRole('dialog').count()).toBe(0);
});

it('a notification of the open chat shows its message without a question', async () => {
  await openChat(NEW_CHAT);
  await say('Sleep well');
  await hearAll('You said: Sleep well');
  const id = await app.page.evaluate(async () => {
    // Character and session are copied from the latest stored message, which belongs to the open
    // chat. The two placeholders are the time and the text.
    const stored = 'SELECT ?, ?, CharacterId, SessionId FROM ChatHistory ORDER BY Id DESC LIMIT 1';
    const sql = `INSERT INTO UnreadMessage (Timestamp, Message, CharacterId, SessionId) ${stored}`;
    const [result] = await veyraPhone.database.execute(sql, [Date.now(), 'Good morning!']);
    // The id of the notice ends with the id of the unread row, for example "proactive-message-12".
    const notice = { id: `proactive-message-${result?.insertId}`, title: 'Veyra', channelId: 'veyra-chats' };
    return veyraPhone.notices.show(notice);
  });
  await app.control('pressNotice', id);
  await messages().getByText('Good morning!').waitFor();
  expect([await count('Sleep well'), await app.page.getByText('Confirm Exit').count()]).toEqual([1, 0]);
});

it('a notification of another chat opens it without a question', async () => {
  await openChat(NEW_CHAT);
  await say('Wait for me');
  await hearAll('You said: Wait for me');
  const id = await app.page.evaluate(async () => {
    // Without a SessionId, unlike in the test before: this message belongs to no existing chat,
    // and to another character.
    const sql = "INSERT INTO UnreadMessage (Timestamp, Message, CharacterId) VALUES (?, 'Beep!', 'kip')";
    const [result] = await veyraPhone.database.execute(sql, [Date.now()]);
    return veyraPhone.notices.show({
      id: `proactive-message-${result?.insertId}`,
      title: 'KIP',
      channelId: 'veyra-chats',
    });
  });
  await app.control('pressNotice', id);
  // During the change the old chat can still be there beside the new one, hence last() here and
  // the poll for a single screen below.
  await messages().last().getByText('Beep!').waitFor();
  await expect.poll(() => app.page.getByTestId('ChatScreen').count()).toBe(1);
  expect(await app.page.getByText('Confirm Exit').count()).toBe(0);
});

it('at a zoom of 200 % the message field has room for words, and dialogs fit', async () => {
  const { page } = app;
  // Kept to restore the size at the end, since the page is shared.
  const size = page.viewportSize() ?? { width: 0, height: 0 };
  const widthOf = async (element: Locator) => (await element.boundingBox())?.width;
  await openChat(NEW_CHAT);
  // Zooming to 200 % halves the width and height that a page has in CSS pixels, so a small window
  // has the same effect.
  await page.setViewportSize({ width: 206, height: 458 });
  await expect.poll(() => widthOf(field())).toBeGreaterThan(100);
  await say('See [more](https://example.org)');
  // The sent message and its echo both contain the link.
  await page.getByRole('link', { name: 'more' }).first().click();
  expect(await widthOf(page.getByRole('dialog').getByText('Open Page'))).toBeLessThan(206);
  await button('Cancel').click();
  await page.setViewportSize(size);
});
