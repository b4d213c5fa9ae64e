import { afterAll, beforeAll, expect, it } from 'vitest';
import { ES } from '../app/i18n/tables/ES.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../app/models/User.ts';
import { Database } from '../app/services/database/Database.ts';
import type { UserCharacterV2Input } from '../app/services/database/DBCharacterService.ts';
import { UserSettingKey } from '../app/services/settings/UserSettingKey.ts';
import { phone } from '../phone/ports/phone.ts';
import { RunningApp } from './support/app.ts';
import { RemotePhone } from './support/RemotePhone.ts';

let app: RunningApp;

beforeAll(async () => {
  app = await RunningApp.withoutPage();
  await new RemotePhone(app).connect();
  const engine = { ...DEFAULT_INFERENCE_SETTINGS, type: 'openai', modelPath: 'https://localhost', apiModel: 'test' };
  await phone.store.setMany({ [UserSettingKey.UI_LANGUAGE]: 'es', 'inference-settings': JSON.stringify(engine) });
  await fill();
  await app.openPage();
});
afterAll(() => app.close());

/** All names are also texts of the interface. */
async function fill(): Promise<void> {
  const tables = await Database.getInstance();
  const card = { data: { name: 'Settings', description: 'Image', first_mes: 'Hello', tags: [] } };
  const character = { id: 0, tavernCharacterCard: JSON.stringify(card) } as unknown as UserCharacterV2Input;
  const characterId = `custom-${await tables.CHARACTERS.insertOrUpdateUserCharacterV2(character)}`;
  const timestamp = new Date(2024, 2, 3, 12).getTime();
  const chat = { sessionId: 'one', name: 'Delete', characterId, created: timestamp };
  const nothing = {
    displayPrompt: null,
    overrideGreeting: null,
    overrideScene: null,
    roleplayId: null,
    metaData: null,
  };
  await tables.insertOrUpdateChatHistoryGroup({ ...chat, ...nothing });
  await tables.insertChatHistory({ sessionId: 'one', timestamp, message: 'Hello', characterId });
  await tables.insertQuickAction('Cancel', 'Stop: {{context}}', null, 'kip');
}

const sees = (text: string) => app.page.getByText(text, { exact: true }).last().waitFor();

it("is in Spanish, including dates, and doesn't translate names", async () => {
  await app.page.getByRole('button', { name: ES['Chat history'], exact: true }).click();
  await sees('3 de marzo de 2024');
  await sees('Delete');
  expect(await app.page.evaluate('document.documentElement.lang')).toBe('es');

  await app.control('openRoute', 'CharacterSelectionScreen');
  await sees(ES['Select Character'] ?? '');
  await sees('Settings');

  await app.control('shareText', 'Once upon a time');
  await sees(ES['Quick Prompts'] ?? '');
  await sees('Cancel');
  await sees(ES.Cancel ?? '');
});

it('the assistant is in Spanish too', async () => {
  await app.control('openAssistant');
  await app.page.getByPlaceholder('Pregunta a Veyra').waitFor();
  await app.page.getByRole('button', { name: ES['Chat actions'], exact: true }).last().click();
  await sees(ES.Camera ?? '');
});
