/*
 * Checks with a tiny real model that a reopened chat goes on from its saved session instead of
 * reading its history again. `open` starts an engine and returns a function that asks and waits
 * for the reply. The proof is in the engine's log, where `tokensRead` finds how much was read
 * after the second start.
 */
import { copyFile, readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { device } from '../../../../tests/support/testDevice.ts';
import { LLAMACPP_LOG_PATH } from '../../../config/folders.ts';
import { VEYRA } from '../../../models/characters/CHARACTERS.ts';
import { CLOUD_PROMPT_SETTINGS, PROMPT_FORMATS, type PromptSettings } from '../../../models/promptFormats.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../../models/User.ts';
import type { ChatHistoryTurn } from '../ChatService.ts';
import { getSamplerSettings } from './samplerSettings.ts';
import { startREPL } from './startREPL.ts';

const MODEL = '/documents/tiny-chat.gguf';
const real = (path: string) => device.context.appPaths.real(path);
// Copied before any test runs, to the real place behind the device's path.
await copyFile('tests/fixtures/tiny-chat.gguf', await real(MODEL));

/** A reply in the model's format. */
const ON_CHANNEL = 'root ::= "<|channel|>final<|message|>" [a-z]+ " " [a-z]+ "."';

async function open(sessionId: string, promptSettings: PromptSettings, history: ChatHistoryTurn[]) {
  // Replaced for each wait, because the engine keeps one callback for loading and for all replies.
  let onReady = () => {};
  const ready = () =>
    new Promise<void>((resolve) => {
      onReady = resolve;
    });
  // The promise has to exist before the engine starts, or an early call would be missed and the
  // wait never end. `ask` does the same before it sends.
  const loaded = ready();
  const engine = await startREPL({
    sessionId,
    promptCacheId: sessionId,
    systemPrompt: 'You are kind.',
    inferenceSettings: { ...DEFAULT_INFERENCE_SETTINGS, promptSettings, modelPath: MODEL },
    history,
    character: VEYRA,
    greeting: 'Hello!',
    samplerPreset: { ...(await getSamplerSettings()), temp: 0, dynamicTempRange: 0, maxResponseLength: 12 },
    onReady: () => onReady(),
  });
  await loaded;
  let reply = '';
  // Each event brings the whole text so far, so it replaces the last one.
  engine.onMessage((text) => {
    reply = text;
  });
  const grammar = promptSettings.name.startsWith('Harmony') ? ON_CHANNEL : null;
  const ask = async (msg: string) => {
    reply = '';
    const replied = ready();
    await engine.sendMessage([{ role: 'user', msg, grammar, imgPath: null }]);
    await replied;
    return reply;
  };
  return { engine, ask };
}

/** How many tokens the engine has read since its last start, step by step. */
async function tokensRead(sessionId: string): Promise<number[]> {
  const log = await readFile(await real(`${LLAMACPP_LOG_PATH}${sessionId}.log`), 'utf8');
  return [...log.matchAll(/read (\d+) tokens/g)].map(([, count]) => Number(count));
}

/**
 * The index gives each format its own session and log.
 */
const FORMATS = PROMPT_FORMATS.filter((format) => format !== CLOUD_PROMPT_SETTINGS).map(
  (format, index): [name: string, id: string, format: PromptSettings] => [
    format.name,
    `chat${index}`,
    {
      ...format,
      // The time in the prompt changes between two starts.
      sys_prompt_start: format.sys_prompt_start.replace('{{time}}', 'today'),
      // The test model's tokenizer reads this character as a space.
      antiprompt: format.antiprompt.replaceAll('▁', '_'),
    },
  ],
);

test.each(FORMATS)('a chat in the %s format is opened again without reading it anew', async (_name, id, format) => {
  const history: ChatHistoryTurn[] = [];
  const chat = await open(id, format, history);
  for (const message of ['What is the capital of France?', 'Tell me a joke', 'What colour is snow?']) {
    // Both turns are added only after the reply has come, so the history never ends with an open
    // question.
    history.push({ fromUser: true, message }, { fromUser: false, message: await chat.ask(message) });
  }
  chat.engine.dispose();
  // The same id leads to the same session. If the new prompt differed early from the saved one,
  // far more than 20 tokens would be read.
  const again = await open(id, format, history);
  again.engine.dispose();
  // Only the stop string after the last reply was added.
  await expect.poll(() => tokensRead(id), { timeout: 5_000 }).toEqual([expect.toSatisfy((count) => count < 20)]);
});
