import { afterAll, beforeAll, expect, it } from 'vitest';
import { AgentsService } from '../app/services/agents/AgentsService.ts';
import type { PickedFile } from '../phone/ports/documents.ts';
import { phone } from '../phone/ports/phone.ts';
import type { RunningApp } from './support/app.ts';
import { startAppWithAgents } from './support/appWithAgents.ts';
import { RemotePhone } from './support/RemotePhone.ts';

let app: RunningApp;

beforeAll(async () => {
  app = await startAppWithAgents();
});
afterAll(() => app.close());

async function say(text: string, answer: string | RegExp): Promise<void> {
  await app.page.getByPlaceholder('Type your message here').fill(text);
  await app.page.getByRole('button', { name: 'Send', exact: true }).click();
  await app.page.getByRole('log').getByText(answer).first().waitFor();
  await app.page.getByRole('button', { name: 'Copy message' }).first().waitFor();
}

it('a small model on this device rolls a dice, takes a note and sets an alarm', async () => {
  await app.page
    .getByRole('button', { name: /^Veyra$/ })
    .first()
    .click();
  await app.page.getByPlaceholder('Type your message here').waitFor();
  await say('Please roll a dice', /^I got a [1-6]\.$/);
  await say('Write down: buy milk', /Buy milk\./);
  await say('Set an alarm for tomorrow at 7 am', 'Set Alarm');

  await app.page.close();
  await new RemotePhone(app).connect();
  const notes = (await app.control('sharedFiles')) as PickedFile[];
  expect(notes.map(({ name }) => name)).toEqual(['Milk.txt']);
  expect(await phone.files.readBase64(notes[0]?.uri ?? '')).toBe(btoa('Buy milk.'));
  const tomorrow = new Date();
  tomorrow.setDate(tomorrow.getDate() + 1);
  const [alarm, ...others] = await phone.notices.scheduled();
  expect([alarm?.notice.title, alarm?.at, others]).toEqual(['Alarm', tomorrow.setHours(7, 0, 0, 0), []]);
  expect(await AgentsService.loadAllAgentsData()).toHaveLength(20);
});
