import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import type { Memory } from '../app/services/database/DBMemoryService.ts';
import { RunningApp } from './support/app.ts';
import { connectClient } from './support/client.ts';
import { manyMemories } from './support/manyMemories.ts';

const DAY = 86_400_000;
/** The centre of the view is above the centre of the canvas. */
const LIFT = 30;

/** The state of the graph, measured in the page. */
interface Watch {
  /** Script time of each frame that was drawn, in milliseconds. */
  frames: number[];
  /** Distance from the camera to its target. */
  distance: number;
}
declare const watch: Watch;

let app: RunningApp;
let page: Page;
const troubles: string[] = [];

beforeAll(async () => {
  app = await RunningApp.start();
  // The first start creates the tables.
  await app.page.getByRole('button').first().waitFor();
  await store([...aLife(), ...manyMemories('veyra', 300, { until: Date.now() })]);
  page = app.page;
  page.on('pageerror', ({ message }) => troubles.push(message));
  page.on('console', (message) => {
    // If the page is closed during its start, it gets no answer.
    if (message.type() === 'error' && !message.text().includes("Veyra isn't running.")) troubles.push(message.text());
  });
  await page.addInitScript(watchFrames);
});
afterAll(() => app.close());
afterEach(() => expect(troubles.splice(0)).toEqual([]));

/** Three days of one character, weeks apart. */
function aLife(): Partial<Memory>[] {
  const days: [day: number, summary: string, ...edges: string[]][] = [
    [45, 'Mara moved to the harbour.', 'Mara,plays,the cello', 'Mara,moved to,the harbour', 'Luca,met,Mara'],
    [26, 'Mara practises.', 'Mara,practises in,the theatre', 'Mara,worries about,the audition'],
    [0, 'Mara won the audition.', 'Mara,won,the audition', 'Mara,joins,the orchestra', 'Isabella,is proud of,Mara'],
  ];
  return days.map(([day, summary, ...edges]) => {
    const time = Date.now() - day * DAY;
    const graph = edges.map((edge) => {
      const [subject, relationship, object] = edge.split(',');
      return { subject, relationship, object };
    });
    const texts = { summary, rawText: summary, knowledgeGraphJSON: JSON.stringify(graph) };
    return { ...texts, sessionId: 'a', characterId: 'kip', minTimestamp: time, maxTimestamp: time };
  });
}

async function store(memories: Partial<Memory>[]): Promise<void> {
  const { port, hash } = new URL(app.address);
  const client = await connectClient(Number(port), hash.slice(1));
  const sql = `INSERT INTO Memories (SessionId, CharacterId, MinTimestamp, MaxTimestamp, Summary, RawText, KnowledgeGraphJSON)
    VALUES (?, ?, ?, ?, ?, ?, ?)`;
  const statements = memories.map((memory) => {
    const { sessionId, characterId, minTimestamp, maxTimestamp, summary, rawText, knowledgeGraphJSON } = memory;
    const values = [sessionId, characterId, minTimestamp, maxTimestamp, summary, rawText, knowledgeGraphJSON];
    return { sql, values };
  });
  await client.call('database.batch', statements);
  client.close();
}

/** Without drawing, which would be slow without a graphics card. */
function watchFrames(): void {
  const seen: Watch = { frames: [], distance: 0 };
  Object.assign(globalThis, { watch: seen });
  const card = WebGL2RenderingContext.prototype;
  const { drawArraysInstanced, bufferSubData } = card;
  let isDrawn = false;
  card.drawArraysInstanced = function (...values) {
    isDrawn = true;
    if (sessionStorage.getItem('paint')) drawArraysInstanced.apply(this, values);
  };
  card.bufferSubData = function (...values: unknown[]) {
    const [, , data] = values;
    if (data instanceof Float32Array && data.length === 28) seen.distance = (data[22] ?? 0) / 1.2;
    bufferSubData.apply(this, values as Parameters<typeof bufferSubData>);
  };
  const request = requestAnimationFrame;
  globalThis.requestAnimationFrame = (draw) =>
    request((now) => {
      const start = performance.now();
      isDrawn = false;
      draw(now);
      if (isDrawn) seen.frames.push(performance.now() - start);
    });
}

async function open(characterId: string, { paint = false } = {}): Promise<void> {
  await page.evaluate((on) => sessionStorage.setItem('paint', on), paint ? 'yes' : '');
  await page.reload();
  await page.getByRole('button').first().waitFor();
  await app.control('openRoute', 'LongTermMemoryScreen', { characterId });
  await page.locator('canvas').waitFor();
  await page.waitForFunction(() => watch.frames.length > 0);
  await resting();
}

const frames = () => page.evaluate(() => watch.frames.length);
const distance = () => page.evaluate(() => watch.distance);

async function resting(): Promise<void> {
  for (let before = -1, now = await frames(); before !== now; now = await frames()) {
    before = now;
    await page.waitForTimeout(400);
  }
}

async function middle(): Promise<{ x: number; y: number }> {
  const box = await page.locator('canvas').boundingBox();
  return { x: (box?.x ?? 0) + (box?.width ?? 0) / 2, y: (box?.y ?? 0) + (box?.height ?? 0) / 2 - LIFT };
}

it('names and time can be selected with keys; a memory can be edited and deleted', async () => {
  await open('kip');
  await page.getByRole('list', { name: 'Cluster #2' }).getByText('joins the orchestra').waitFor({ state: 'attached' });
  await page.getByRole('radio', { name: 'Table' }).focus();
  await page.keyboard.press('Tab');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await page.getByText('Mara won the audition.').waitFor();
  await page.keyboard.press('PageDown');
  await page.getByText('Cluster #1', { exact: true }).waitFor();
  await page.keyboard.press('Tab');
  await page.keyboard.press('ArrowLeft');
  await page.getByText('Cluster #0', { exact: true }).waitFor();

  await page.getByRole('button', { name: 'Edit Cluster' }).click();
  await page.getByRole('textbox', { name: 'Edit Summary' }).fill('Mara won, and danced on the pier.');
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('radio', { name: 'Table' }).click();
  await page.getByText('Mara won, and danced on the pier.').waitFor();
  await page.getByRole('button', { name: 'Delete Cluster' }).first().click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await page.getByText('Mara won, and danced on the pier.').waitFor({ state: 'detached' });
  expect(await page.getByText('Mara practises.').count()).toBe(1);
});

it('a tap selects a node; dragging, pinching and the wheel only move the camera', async () => {
  await open('kip');
  const { x, y } = await middle();
  const near = await distance();
  await page.mouse.move(x, y);
  await page.keyboard.down('Control');
  await page.mouse.wheel(0, 40);
  await page.keyboard.up('Control');
  await resting();
  const far = await distance();
  expect(far).toBeGreaterThan(near * 1.2);
  const session = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...xs: number[]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: xs.map((at, id) => ({ x: at, y, id })) });
  await touch('touchStart', x - 30, x + 30);
  for (let i = 1; i <= 10; i++) await touch('touchMove', x - 30 - i * 6, x + 30 + i * 6);
  await touch('touchEnd');
  await resting();
  expect(await distance()).toBeLessThan(far * 0.6);
  expect(await page.getByText('Cluster Summary').count()).toBe(0);

  // The camera moves to the focused name.
  await page.getByRole('button', { name: 'the theatre' }).focus();
  await resting();
  await page.touchscreen.tap(x, y);
  await page.getByText('Mara practises.').waitFor();
});

it('2,000 names need little script time, and none while nothing moves or the graph is hidden', async () => {
  await open('veyra');
  const { x, y } = await middle();
  await page.evaluate(() => watch.frames.splice(0));
  await page.mouse.move(x, y);
  await page.mouse.down();
  for (let i = 0; i < 100; i++) await page.mouse.move(x + i, y + i / 3);
  await page.mouse.up();
  await resting();
  const times = (await page.evaluate(() => watch.frames)).sort((a, b) => a - b);
  expect(times.length).toBeGreaterThan(20);
  expect(times[times.length >> 1]).toBeLessThan(5);

  await page.getByRole('radio', { name: 'Table' }).click();
  await resting();
  const before = await frames();
  await page.getByRole('button', { name: 'Last page' }).click();
  await page.waitForTimeout(400);
  expect(await frames()).toBe(before);
});

it('the graph is restored after the graphics context was lost', async () => {
  await open('kip', { paint: true });
  // A dark picture has a very small file.
  const picture = async () => (await page.locator('canvas').screenshot()).length;
  const before = await picture();
  await page.evaluate(async () => {
    const card = document.querySelector('canvas')?.getContext('webgl2')?.getExtension('WEBGL_lose_context');
    card?.loseContext();
    await new Promise((done) => setTimeout(done, 100));
    card?.restoreContext();
  });
  await page.waitForTimeout(300);
  await resting();
  expect(await picture()).toBeGreaterThan(before * 0.9);
});

it("with reduced motion the graph isn't animated", async () => {
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await open('veyra');
  expect(await frames()).toBeLessThan(30);
  await page.emulateMedia({ reducedMotion: null });
});

it('selecting another character releases worker, graphics card and memory', async () => {
  await open('kip');
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  const rounds = async (count: number) => {
    for (let i = 0; i < count; i++) {
      const canvas = await page.locator('canvas').elementHandle();
      await page.getByRole('radio', { name: i % 2 ? 'Kip' : 'Veyra' }).click();
      await canvas?.waitForElementState('hidden');
      await canvas?.dispose();
      await page.locator('canvas').waitFor();
    }
    await resting();
    await session.send('HeapProfiler.collectGarbage');
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'JSHeapUsedSize')?.value ?? 0;
  };
  const early = await rounds(4);
  // Browsers show a warning after 16 open contexts.
  expect((await rounds(20)) - early).toBeLessThan(2_000_000);
  expect(page.workers()).toEqual([]);
});

it('without 3D graphics, the names are shown as text', async () => {
  await page.addInitScript(() => {
    const { getContext } = HTMLCanvasElement.prototype;
    HTMLCanvasElement.prototype.getContext = function (this: HTMLCanvasElement, kind: string) {
      return kind === 'webgl2' ? null : getContext.call(this, kind);
    } as typeof getContext;
  });
  await page.reload();
  await page.getByRole('button').first().waitFor();
  await app.control('openRoute', 'LongTermMemoryScreen', { characterId: 'kip' });
  await page.getByRole('button', { name: 'the theatre' }).click();
  await page.getByText('Mara practises.').waitFor();
  expect(troubles.splice(0)).toHaveLength(1);
});
