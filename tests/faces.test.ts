/*
 * Checks that a character's appearance follows the mood of the chat, in three ways: a drawn face,
 * a background picture for each emotion, and a Live2D figure. Every test sends the same happy
 * sentence and then looks at pixels or at the image that was loaded. The app and the AI server are
 * shared, and `place` and `store` prepare files and settings from outside the page, which is
 * reloaded before a test relies on them.
 */
import { copyFile, mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { ELEONORA, VEYRA } from '../app/models/characters/CHARACTERS.ts';
import type { Character } from '../app/models/characters/Character.ts';
import { ChatType } from '../app/models/promptFormats.ts';
import { SENTIMENT_LABELS } from '../app/models/sentiments.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../app/models/User.ts';
import type { ChatScreenParams } from '../app/services/chat/ChatScreenParams.ts';
import { ENABLED_APPS_SETTING } from '../app/services/settings/UserSettingKey.ts';
import { RunningApp } from './support/app.ts';
import { connectClient } from './support/client.ts';
import { emotionModel } from './support/emotionModel.ts';
import { OpenAiServer } from './support/openAiServer.ts';

let app: RunningApp;
let server: OpenAiServer;
let documents: string;

beforeAll(async () => {
  server = await OpenAiServer.start();
  // The engine must be stored before the first page opens, so the app starts without one.
  app = await RunningApp.withoutPage();
  documents = join(app.dataFolder, 'roots', 'documents');
  const engine = { ...DEFAULT_INFERENCE_SETTINGS, type: 'openai', modelPath: server.chatEndpoint, apiModel: 'test' };
  await store('inference-settings', engine);
  await app.openPage();
  // The first start creates the folders.
  await app.page.getByRole('button').first().waitFor();
});

afterAll(async () => {
  await app.close();
  await server.close();
});

/**
 * Uses a connection of its own with the token from the app's address, so it works with or without
 * an open page. The value is stored as JSON.
 */
async function store(key: string, value: unknown): Promise<void> {
  const { port, hash } = new URL(app.address);
  const client = await connectClient(Number(port), hash.slice(1));
  await client.call('store.set', key, JSON.stringify(value));
  client.close();
}

async function place(files: Record<string, string | Uint8Array>, folder: string): Promise<void> {
  for (const [name, content] of Object.entries(files)) {
    // The `..` removes the file's own name, so this creates the folder around it, even if the name
    // contains subfolders.
    await mkdir(join(documents, folder, name, '..'), { recursive: true });
    await writeFile(join(documents, folder, name), content);
  }
}

/**
 * Opens the chat screen directly. The random session id makes every call a new chat, so a test
 * doesn't continue the previous one.
 */
async function chatWith(character: Character): Promise<void> {
  const params: ChatScreenParams = {
    sessionId: `@ch_${crypto.randomUUID()}`,
    promptCacheId: character.id,
    prompt: 'You are kind.',
    displayPrompt: null,
    overrideScene: null,
    defaultInput: null,
    greeting: null,
    chatType: ChatType.PRESET_CHARACTER,
    chatName: character.charCard.data.name,
    character,
    referenceIds: [],
    rolePlayId: null,
    non_interactive: false,
    examplePrompts: [],
    temp: 1,
    dynTempRange: 0,
    topP: 1,
    minP: 0.1,
  };
  await app.control('openRoute', 'ChatScreen', params);
}

async function say(text: string): Promise<void> {
  await app.page.getByPlaceholder('Type your message here').last().fill(text);
  await app.page.getByRole('button', { name: 'Send', exact: true }).last().click();
}

/**
 * Makes a picture of one row from red, green and blue values: three numbers give one pixel, twelve
 * give four.
 */
const colours = async (pixels: number[]) =>
  sharp(Buffer.from(pixels), { raw: { width: pixels.length / 3, height: 1, channels: 3 } })
    .png()
    .toBuffer();

it('without the emotion model, Eleonora smiles at good news', async () => {
  await chatWith(ELEONORA);
  const figure = app.page.locator('canvas');
  await figure.waitFor();
  /** Her teeth are visible only when she smiles. */
  const teeth = () =>
    figure.evaluate((canvas: HTMLCanvasElement) => {
      const { width, height } = canvas;
      // A strip in the middle fifth of the width, from 40 to 48 percent of the height.
      const mouth = canvas.getContext('2d')?.getImageData(width * 0.4, height * 0.4, width * 0.2, height * 0.08);
      const { data = [] } = mouth ?? {};
      let bright = 0;
      // There are four bytes for each pixel, and the fourth, its opacity, is skipped. A pixel
      // counts if even its darkest colour is above 225, so it has to be nearly white: 230, 228,
      // 226 counts, but 255, 240, 200 doesn't.
      for (let i = 0; i < data.length; i += 4) if (Math.min(...data.slice(i, i + 3)) > 225) bright++;
      return bright;
    });
  // A canvas is 300 pixels wide until it is given a size, so a larger width shows that the figure
  // has been set up. Only then is the first count useful.
  await expect.poll(() => figure.evaluate((canvas: HTMLCanvasElement) => canvas.width)).toBeGreaterThan(400);
  const before = await teeth();
  await say("I'm so happy today!");
  await expect.poll(teeth).toBeGreaterThan(before + 30);
});

it('with the emotion model, the picture for the emotion is behind the chat', async () => {
  const joy = SENTIMENT_LABELS.indexOf('joy');
  await place(emotionModel({ happy: joy }), 'app-data/characterexpressions');
  await place({ 'custom-7-joy.png': await colours([255, 200, 0]) }, 'user-characters');
  await store(ENABLED_APPS_SETTING, ['InferenceSettingsScreen', 'CharacterExpressionsAppScreen']);
  await app.page.reload();
  // The id links the character to its picture: `custom-7` and the emotion `joy` give the file name
  // `custom-7-joy.png`.
  await chatWith({ ...VEYRA, id: 'custom-7', type: 'user', chatBackgroundImage: 'characters/kip_chatbg.jpg' });
  await say("I'm so happy today!");
  // Only its presence is awaited, not its visibility, because the picture lies behind the chat.
  await app.page.locator('img[src*="custom-7-joy.png"]').waitFor({ state: 'attached' });
});

it('a Live2D figure shows what is missing, and then the expression for the text', async () => {
  const settings = {
    Version: 3,
    FileReferences: {
      Moc: 'fox.moc3',
      Textures: ['the fox.png'],
      Expressions: [{ Name: 'smile', File: '/smile.exp3.json' }],
    },
  };
  const smile = { Type: 'Live2D Expression', Parameters: [{ Id: 'ParamSmile', Value: 1, Blend: 'Add' }] };
  // The sentiment map ties the expression `smile` to love and joy. The texture has four pixels:
  // red, green, blue and black. Its name contains a space, and the path of the expression starts
  // with a slash, so the loader has to cope with both.
  const model = {
    'fox.model3.json': JSON.stringify(settings),
    'fox.moc3': 'MOC3',
    'smile.exp3.json': JSON.stringify(smile),
    'sentiment-map.json': JSON.stringify({ smile: 'love,joy' }),
    'the fox.png': await colours([230, 0, 0, 0, 230, 0, 0, 0, 230, 0, 0, 0]),
  };
  // The folder name `fox` returns in `live2d-fox`, by which the character below refers to the
  // figure.
  await place(model, 'app-data/live2d/fox');
  const fox = { ...VEYRA, id: 'custom-8', chatBackgroundAnimatedImage: 'live2d-fox' };
  await chatWith(fox);
  await app.page.getByText("To see this figure move, put Live2D's core library").waitFor();

  // The library belongs directly in the data folder, not among the documents. The page has to load
  // again to find it.
  await copyFile('tests/fixtures/live2dCore.js', join(app.dataFolder, 'live2dcubismcore.min.js'));
  await app.page.reload();
  await chatWith(fox);
  /** A pixel between the centre and the edge of the figure. It is red for a calm face, and green for a smile. */
  const look = async () => {
    const clip = { x: 200, y: 250, width: 1, height: 1 };
    const [red = 0, green = 0] = await sharp(await app.page.screenshot({ clip }))
      .removeAlpha()
      .raw()
      .toBuffer();
    // One colour must lead by more than 20, so a grey, white or black pixel counts as neither
    // face. For example, 230 red and 0 green is calm, while 120 and 110 is gone.
    return red > green + 20 ? 'calm' : green > red + 20 ? 'smiling' : 'gone';
  };
  // The calm face has to be seen first, so that the smile is known to come from the message.
  await expect.poll(look).toBe('calm');
  await say("I'm so happy today!");
  await expect.poll(look).toBe('smiling');
});
