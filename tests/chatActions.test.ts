/*
 * Checks the actions beside the message field, the picture viewer, and the use with mouse and
 * keyboard in a large window. The tests share one app and one server, and their order matters: the
 * first creates the chat with pictures that the second goes on with and the third opens again, and
 * the second switches to another engine, which the fourth switches back. Settings are written to
 * the store by use and take effect in a page that is loaded afterwards. app.page shows the app
 * directly, while openLargePage opens a separate page that holds it in a frame.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { DEFAULT_INFERENCE_SETTINGS, type InferenceSettings } from '../app/models/User.ts';
import { RunningApp } from './support/app.ts';
import { connectClient } from './support/client.ts';
import { OpenAiServer } from './support/openAiServer.ts';

let app: RunningApp;
let server: OpenAiServer;

beforeAll(async () => {
  server = await OpenAiServer.start();
  app = await RunningApp.withoutPage();
  await use({ type: 'openai', modelPath: server.chatEndpoint, apiModel: 'test' });
  await app.openPage();
});

afterAll(async () => {
  await app.close();
  await server.close();
});

/**
 * The given fields are laid over the defaults, not over the previous settings, so nothing from an
 * earlier call remains. A page that is already open has to be reloaded afterwards.
 */
async function use(engine: Partial<InferenceSettings>): Promise<void> {
  const { port, hash } = new URL(app.address);
  const client = await connectClient(Number(port), hash.slice(1));
  await client.call('store.set', 'inference-settings', JSON.stringify({ ...DEFAULT_INFERENCE_SETTINGS, ...engine }));
  await client.call('store.set', 'start-screen', 'history');
  client.close();
}

const button = (name: string) => app.page.getByRole('button', { name, exact: true });

async function openActions(): Promise<void> {
  await button('Chat actions').click();
  // The panel counts as open once this button is there; the callers go straight on to its options.
  await button('Image').waitFor();
}

it('pictures can be sent, viewed and saved', async () => {
  const { page } = app;
  await button('Veyra').first().click();
  for (const picture of ['profile.jpg', 'dark_bg.jpg']) {
    await openActions();
    // The wait has to begin before the click, or the event could pass unnoticed. It is awaited
    // only after the click, since it can't resolve earlier.
    const chooser = page.waitForEvent('filechooser');
    await button('Image').click();
    await (await chooser).setFiles(`app/assets/${picture}`);
    await button('Use').click();
    await button('Remove picture').waitFor();
    server.willAnswer(`I see ${picture}.`);
    await button('Send').click();
    await page.getByRole('log').getByText(`I see ${picture}.`).waitFor();
    await button('Copy message').waitFor();
  }
  // The picture itself travels in the last message of the request, as a data URL.
  expect(JSON.stringify(server.requests.at(-1)?.body.messages.at(-1)).includes('data:image/')).toBe(true);

  // The first button in the page belongs to the newest picture, so the viewer starts at 2 / 2.
  await button('Open picture').first().click();
  await page.getByText('2 / 2').waitFor();
  await page.getByRole('img', { name: 'Picture 2 of 2' }).evaluate((picture) => {
    let list = picture.parentElement;
    // Climbs from the picture to the nearest ancestor whose content is wider than itself. That is
    // the one that scrolls sideways, and position 0 is the first picture.
    while (list && list.scrollWidth <= list.clientWidth) list = list.parentElement;
    list?.scrollTo(0, 0);
  });
  await page.getByText('1 / 2').waitFor();
  const size = page.viewportSize() ?? { width: 0, height: 0 };
  // The phone is turned, and turned back.
  for (const [width, height] of [
    [size.height, size.width],
    [size.width, size.height],
  ] as const) {
    // Turning changes the width of every picture, so a kept scroll position would end up between
    // two of them. The first has to be in the middle again: for a width of 900 that is 450, less
    // than half a pixel off.
    await page.setViewportSize({ width, height });
    // In the middle of the window.
    const middle = async () => {
      const place = await page.getByRole('img', { name: 'Picture 1 of 2' }).boundingBox();
      return place && place.x + place.width / 2;
    };
    await expect.poll(middle).toBeCloseTo(width / 2, 0);
  }
  await page.getByText('1 / 2').waitFor();
  await button('Save').click();
  await page.getByText('File saved successfully!').waitFor();
  await button('OK').click();
  await button('Close picture').click();
  // Two pictures were sent and viewed, but only the visible one may be saved.
  expect(await app.control('sharedFiles')).toHaveLength(1);
});

it('unavailable options show the reason', async () => {
  const { page } = app;
  // Goes on in the chat that the first test has left open.
  await openActions();
  await button('File').click();
  await page.getByText(/^Reference documents are not enabled/).waitFor();
  await button('OK').click();
  // It is not covered by the actions of the chat.
  await button('Close').click();
  await button('Back').click();
  await button('Reference').click();
  await button('Go to App').click();
  await page.getByRole('heading', { name: 'References' }).waitFor();

  // With this engine pictures aren't available. The open page learns of it by the reload.
  await use({ type: 'cohere', apiKey: 'key', apiModel: 'blind' });
  await page.reload();
  await button('Veyra').first().click();
  await openActions();
  await button('Image').click();
  await page.getByText(/^Image capabilities are not enabled/).waitFor();
  // The reason comes together with the screen on which the engine can be changed.
  expect(await page.getByTestId('InferenceSettingsScreen').count()).toBe(1);
});

async function openLargePage() {
  // A page made by the browser gets a context of its own, so its size doesn't affect app.page. A
  // context may have no browser object, hence the check.
  const page = await app.page
    .context()
    .browser()
    ?.newPage({ viewport: { width: 1280, height: 800 } });
  if (!page) throw new Error('There is no browser');
  await page.goto(app.address);
  // Elements are looked up in the frame, while the keyboard and the size of the window belong to
  // the page.
  return { page, phone: page.frameLocator('#phone') };
}

it('on a large screen pictures fill the window, and keys and mouse reach the menu and the history', async () => {
  const { page, phone } = await openLargePage();
  const frame = () => page.locator('#phone').boundingBox();
  // Picks an existing chat, whose name contains a year. The s flag lets the dot match line breaks
  // between name and date.
  await phone
    .getByRole('button', { name: /^Veyra.+20\d\d/s })
    .first()
    .click();
  const picture = phone.getByRole('button', { name: 'Open picture' }).first();
  // Once it stands still.
  await picture.hover();
  const place = await picture.boundingBox();
  const width = (await frame())?.width;
  await picture.click();
  // The frame takes the whole window while the picture is open. Afterwards its width and the place
  // of the picture must be exactly as before.
  await expect.poll(async () => (await frame())?.width).toBe(1280);
  await phone.getByRole('button', { name: 'Close picture' }).click();
  await expect.poll(async () => (await frame())?.width).toBe(width);
  expect(await picture.boundingBox()).toEqual(place);

  // A key opens the menu at its message. For half a second after the closed picture, keys may still be meant for that.
  await page.waitForTimeout(700);
  const opener = phone.getByRole('button', { name: 'Message actions' }).last();
  await opener.press('Enter');
  const [menu, message] = [await phone.getByRole('menu').boundingBox(), await opener.boundingBox()];
  // The upper edges of menu and message button may differ by less than 60 pixels.
  expect(Math.abs((menu?.y ?? 0) - (message?.y ?? 0))).toBeLessThan(60);
  await page.keyboard.press('Escape');
  // A mouse can't pull the history over the chat.
  await phone.getByRole('button', { name: 'Chat history' }).last().click();
  // The click succeeds only when the search field is visible and nothing covers it.
  await phone.getByPlaceholder('Search Messages').click();
  await page.close();
});

it('with a keyboard a message that was taken back can be corrected at once, and the focus stays where one was edited or deleted', async () => {
  // An earlier test has left an engine that doesn't use the local server.
  await use({ type: 'openai', modelPath: server.chatEndpoint, apiModel: 'test' });
  const { page, phone } = await openLargePage();
  const press = (name: string | RegExp) => phone.getByRole('button', { name }).last().click();
  await phone.getByRole('button', { name: 'Veyra', exact: true }).first().click();
  const field = phone.getByPlaceholder('Type your message here');
  await field.waitFor();
  // No click: the field has the focus when it is there.
  await page.keyboard.type('Hello');
  await expect.poll(() => field.inputValue()).toBe('Hello');
  await press('Send');
  await phone.getByText('You said: Hello', { exact: true }).waitFor();
  // Scripted only now, so that "Hello" is still answered and just the next message fails.
  server.willAnswer({ status: 500 });
  await field.fill('Once more');
  await press('Send');
  await press('OK');
  await press('Edit and send again');
  await expect.poll(() => field.inputValue()).toBe('Once more');
  await expect.poll(() => field.evaluate((element) => element === document.activeElement)).toBe(true);

  await phone.getByRole('button', { name: /^Message actions, Me: Hello/ }).press('Enter');
  await phone.getByRole('menuitem', { name: 'Edit' }).click();
  await phone.getByRole('textbox', { name: 'Edit Message' }).fill('Good evening');
  await press('Save');
  // The label of the button contains the text, so after the edit it has to be looked up by the new
  // one.
  const edited = phone.getByRole('button', { name: /^Message actions, Me: Good evening/ });
  await expect.poll(() => edited.evaluate((element) => element === document.activeElement)).toBe(true);

  const dialog = phone.getByRole('dialog');
  // Opens the actions, chooses Delete and confirms it. Two controls are called "Delete" and differ
  // only by role. Locators search when they are used, so they can be listed before the menu and
  // the dialog exist.
  for (const next of [
    edited,
    dialog.getByRole('menuitem', { name: 'Delete' }),
    dialog.getByRole('button', { name: 'Delete' }),
  ]) {
    // What has just got the focus ignores a second press of the same key.
    await page.waitForTimeout(600);
    await next.press('Enter');
  }
  await edited.waitFor({ state: 'detached' });
  // The chat reloads.
  await page.waitForTimeout(1000);
  // After a deletion the focus must not jump into the message field.
  expect(await field.evaluate((element) => element === document.activeElement)).toBe(false);
  await page.close();
});
