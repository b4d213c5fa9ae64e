import { readdir, readFile } from 'node:fs/promises';
import { AGENTS_PATH } from '../../app/config/folders.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../app/models/User.ts';
import type { AgentData } from '../../app/services/agents/AgentData.ts';
import type { Intent } from '../../app/services/agents/intents/INTENT.ts';
import { UserSettingKey } from '../../app/services/settings/UserSettingKey.ts';
import { dirname } from '../../app/services/utils/paths.ts';
import { phone } from '../../phone/ports/phone.ts';
import { RunningApp } from './app.ts';
import { intentModel } from './intentModel.ts';
import type { OpenAiServer } from './openAiServer.ts';
import { RemotePhone } from './RemotePhone.ts';

const TINY_MODEL = '/documents/models/tiny-chat.gguf';

/**
 * The app with "Agents" installed, whose chats are answered by `server`, or else by the tiny model. It opens with the
 * list of chats.
 */
export async function startAppWithAgents(
  server?: OpenAiServer,
  environment: Record<string, string> = {},
  words: Record<string, Intent> = {},
): Promise<RunningApp> {
  const app = await RunningApp.withoutPage(environment);
  await new RemotePhone(app).connect();
  const engine = server
    ? { ...DEFAULT_INFERENCE_SETTINGS, type: 'openai', modelPath: server.chatEndpoint, apiModel: 'test' }
    : { ...DEFAULT_INFERENCE_SETTINGS, modelPath: TINY_MODEL };
  if (!server) {
    await phone.files.makeFolder(dirname(TINY_MODEL));
    await phone.files.writeBytes(TINY_MODEL, await readFile('tests/fixtures/tiny-chat.gguf'));
  }
  await phone.store.setMany({
    'inference-settings': JSON.stringify(engine),
    'start-screen': 'history',
    'enabled-apps-setting': JSON.stringify(['AgentsAppScreen']),
    [UserSettingKey.TEMP_SETTING]: '0',
    [UserSettingKey.DYN_TEMP_RANGE_SETTING]: '0',
  });
  await phone.files.makeFolder(AGENTS_PATH);
  for (const [name, bytes] of Object.entries(intentModel(words))) {
    await phone.files.writeBytes(`${AGENTS_PATH}/${name}`, bytes);
  }
  await app.openPage();
  return app;
}

/** Names of the agents that are stored as switched on. */
export async function storedAsOn({ dataFolder }: RunningApp): Promise<string[]> {
  const folder = `${dataFolder}/roots${AGENTS_PATH}`;
  const files = (await readdir(folder)).filter((file) => file.endsWith('.json'));
  const agents = await Promise.all(files.map(async (file) => JSON.parse(await readFile(`${folder}/${file}`, 'utf8'))));
  return agents.filter(({ enabled }: AgentData) => enabled).map(({ name }: AgentData) => name);
}
